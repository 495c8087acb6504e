/** The modules of a space: the lists, the form that installs one, or the screen of one. */

import { useEffect, useMemo, useRef, useState } from 'react';
import type { ScrollView } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { SpaceMember } from '#/net/records';
import type { ModuleCatalogEntry } from '#/net/types';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText } from '#/ui/controls/texts';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAskDiscard } from '#/ui/state/discardGuard';
import { Loading } from './controls/Loading';
import { ModuleDetails } from './details/ModuleDetails';
import { InstallModule } from './install/InstallModule';
import { ModuleLists } from './install/ModuleLists';
import { UnsavedInputContext, useUnsavedForms } from './unsavedInput';
import { useSpaceModules } from './useSpaceModules';

export interface SpaceModulesSheetProps {
  /**
   * The id decides which space the client talks to, and the revision is handed to
   * `useSpaceModules`.
   */
  chat: Pick<ChatRow, 'id' | 'rev'>;
  meId: UserId;
  /** Empty while they load. */
  members: readonly SpaceMember[];
  initialModuleId?: string;
  onClose(): void;
}

export function SpaceModulesSheet(props: SpaceModulesSheetProps) {
  const { chat, meId, members, initialModuleId, onClose } = props;
  const t = useT();
  // Kept until the chat or the user changes, so that the hook and the pages get the same client on
  // every render.
  const api = useMemo(() => chatApi.spaceModules(chat.id, meId), [chat.id, meId]);
  const model = useSpaceModules(api, chat.rev, { initialSelected: initialModuleId });
  const { list, selected, error, busy } = model;
  const [installing, setInstalling] = useState<ModuleCatalogEntry>();
  const body = useRef<ScrollView>(null);
  // The forms inside the pages report unsaved input through the context below. The result guards
  // both the way back and the closing of the sheet.
  const { hasUnsaved, reportUnsaved } = useUnsavedForms();
  const askDiscard = useAskDiscard();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page starts at its top.
  useEffect(() => body.current?.scrollTo({ y: 0, animated: false }), [selected, installing]);

  // The one way to a module or back to the lists, which is what undefined means. It also ends an
  // installation, so the form can pass the id of the new module here and its page takes over.
  function open(moduleId: string | undefined) {
    setInstalling(undefined);
    model.select(moduleId);
  }

  // An error replaces the page just when there is nothing to show: no data for the selected
  // module, or no list. With content on screen, or the install form open, the same error goes to
  // the toolbar and the page stays usable.
  const hasLoadFailed = !!error && !installing && !(selected ? model.data : list);

  // A selected module wins over an installation, and the lists come last.
  function page() {
    // The key remounts the page for another module, so input typed for one can't carry over to the
    // next.
    if (selected) return <ModuleDetails key={selected} {...{ model, api, members, meId }} />;
    if (installing)
      return <InstallModule definition={installing} {...{ model, api }} done={open} />;
    if (list) return <ModuleLists list={list} onOpen={open} onInstall={setInstalling} />;
    return hasLoadFailed ? null : <Loading />;
  }

  const isSubPage = !!(selected || installing);
  // While a request runs, the press does nothing. Otherwise unsaved input is asked about first,
  // and the lists open from the callback, so a refusal leaves the form as it was.
  const back = () => busy || askDiscard(hasUnsaved, () => open(undefined));
  const reloadLabel = t('shared.modules.refresh');
  return (
    <Sheet
      title={t('shared.modules.title')}
      closeLabel={t('shared.modules.close')}
      onClose={onClose}
      dirty={hasUnsaved && !busy}
      backLabel={t('shared.modules.back')}
      onBack={isSubPage ? back : undefined}
      right={
        <IconButton icon="refresh" label={reloadLabel} disabled={busy} onPress={model.refresh} />
      }
      // Above the scrolling body, so that it is seen wherever the failed button is.
      toolbar={!!error && !hasLoadFailed && <ErrorText>{error}</ErrorText>}
      bodyProps={{ ref: body }}
    >
      {hasLoadFailed && <LoadFailed text={error} onRetry={model.refresh} />}
      {/* Stays mounted when the module can't be read, because it can hold a key shown only once. */}
      <UnsavedInputContext value={reportUnsaved}>{page()}</UnsavedInputContext>
    </Sheet>
  );
}
