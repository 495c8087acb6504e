/** For people who connect bots and other programs to their account. */
import { useT } from '#/i18n/t';
import type { PageProps } from '#/settings/types';
import { Muted } from '#/ui/controls/texts';
import { BotTokensCard } from './BotTokensCard';

export function DeveloperPage({ me, onNewToken }: PageProps) {
  const t = useT();
  return (
    <>
      <Muted>{t('shared.developer.intro')}</Muted>
      {me && <BotTokensCard twoStep={!!me.twoStep} onNewToken={onNewToken} />}
      <Muted>{t('mob.developer.groupHint')}</Muted>
    </>
  );
}
