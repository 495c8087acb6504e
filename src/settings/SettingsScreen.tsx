/** The settings tab: a menu of pages, or the one page that is open. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { auth } from '#/net/clients';
import { settingsBack, useHolder } from '#/ui/frame/backHolder';
import { RevealBody, useReveal } from '#/ui/frame/reveal';
import { Screen } from '#/ui/frame/Screen';
import { createProfileEditor } from './account/profileEditor';
import { useAccountUser } from './account/useAccountUser';
import { SettingsMenu } from './menu/SettingsMenu';
import { takeSettingsPage } from './pageRequests';
import { offeredPages, PAGES, pageTitleKey } from './pages';
import type { SettingsScreenProps } from './types';

/** Long enough for the keyboard to open below a form that was just revealed. */
const REVEAL_MS = 3000;

function firstPage(isSignedIn: boolean) {
  const wanted = takeSettingsPage();
  return offeredPages(isSignedIn).find((page) => page === wanted);
}

export function SettingsScreen(props: SettingsScreenProps) {
  const t = useT();
  const isSignedIn = props.phone !== undefined;
  const [page, setPage] = useState(() => firstPage(isSignedIn));
  const [editor] = useState(() => createProfileEditor(auth));
  const account = useAccountUser(isSignedIn);
  const reveal = useReveal(REVEAL_MS);

  function goBack() {
    if (editor.state.get().field) editor.stopEditing();
    else setPage(undefined);
    return page !== undefined;
  }
  useHolder(settingsBack, goBack);

  const Page = page && PAGES[page].Page;
  return (
    <Screen
      title={t(page ? pageTitleKey(page) : 'mob.settings.title')}
      onBack={page && goBack}
      backLabel={t('mob.settings.back')}
    >
      {/* The key makes every page start at its top. */}
      <RevealBody key={page} reveal={reveal} gap="xl">
        {Page ? (
          <Page {...props} {...account} editor={editor} reveal={reveal} />
        ) : (
          <SettingsMenu {...props} onOpen={setPage} />
        )}
      </RevealBody>
    </Screen>
  );
}
