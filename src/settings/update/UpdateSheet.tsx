/** Offers a newer build, shows its download, and leads to the system's installer. */
import { useSyncExternalStore } from 'react';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import { appLife } from '#/platform/appLife';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Label, Muted } from '#/ui/controls/texts';
import { ProgressBar } from '#/ui/feedback/ProgressBar';
import { Sheet } from '#/ui/overlays/Sheet';
import type { DownloadStep } from './packageDownload';
import { isBusy, type UpdateStore } from './updateStore';
import { stepText, versionParams } from './updateTexts';

/**
 * Pairs the footer button's label with its handler, so the two can't drift apart. The steps
 * "offer", "checking" and "downloading" all fall through to the download pair, but the sheet
 * leaves the button out while `isBusy` holds.
 */
function mainAction(updates: UpdateStore, { step }: DownloadStep, mayInstall: boolean) {
  // A failed install has this step too, so its retry also goes through `downloadUpdate` and not
  // straight to the installer.
  if (step === 'failed') return ['mob.update.retry', updates.downloadUpdate] as const;
  if (step !== 'ready') return ['mob.update.download', updates.downloadUpdate] as const;
  // Without the permission the button leads to the system's settings. When the user comes back,
  // `mayInstall` is read again and the same button turns into the install button.
  return mayInstall
    ? (['mob.update.install', updates.installUpdate] as const)
    : (['mob.update.allow', updates.openInstallSettings] as const);
}

export function UpdateSheet({ updates }: { updates: UpdateStore }) {
  const t = useT();
  const { sheet, latest, download } = useStore(updates.state);
  // The user grants the permission in the system's settings, and then returns to the app.
  const mayInstall = useSyncExternalStore(appLife.onState, updates.canInstall);
  // This has to stay below the hooks. It also rules out a missing `latest`, whose size and version
  // are read further down.
  if (!sheet || !latest) return null;
  // Closing calls `postponeUpdate` in either case; this flag only changes the label between
  // cancelling and postponing.
  const busy = isBusy(download);
  const status = stepText(download, latest.size, mayInstall);
  const [label, onPress] = mainAction(updates, download, mayInstall);
  return (
    <Sheet
      title={t('mob.update.title')}
      // A stray tap would stop the download, or postpone the offer for a day.
      sticky
      closeLabel={t(busy ? 'mob.update.cancel' : 'mob.update.later')}
      onClose={updates.postponeUpdate}
      footer={!busy && <Button label={t(label)} onPress={onPress} />}
    >
      <Label>{t('mob.update.versionLine', versionParams(latest))}</Label>
      <AppText aria-live="polite" cap="none" tone={download.step === 'failed' ? 'danger' : 'fg-2'}>
        {status}
      </AppText>
      {download.step === 'downloading' && (
        <>
          <ProgressBar value={download.percent / 100} label={t('mob.update.title')} />
          {download.system && <Muted>{t('mob.update.background')}</Muted>}
        </>
      )}
      {download.step === 'ready' && <Muted>{t('mob.update.keepData')}</Muted>}
    </Sheet>
  );
}
