/** The two small sheets of the call screen: more options, and the security code. */
import { StyleSheet } from 'react-native';
import { canAddPerson } from '#/calls/rules/roster';
import type { CallView } from '#/calls/running/callView';
import type { RunningCall } from '#/calls/running/runningCall';
import { t } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import type { IconName } from '#/ui/controls/Icon';
import { ListRow } from '#/ui/layout/ListRow';
import { afterSheet } from '#/ui/overlays/MessageSheet';
import { Sheet } from '#/ui/overlays/Sheet';
import { space } from '#/ui/theme/tokens';

export interface MoreItem {
  /**
   * Also the React key of the row, so no two items in one list may share an icon.
   */
  icon: IconName;
  label: string;
  hint?: string;
  run(): void;
}

/**
 * An empty list means that there is nothing to offer, and FullView then leaves out the sheet. A
 * demo, or a call that isn't active, has no items. An active call without the video layout offers
 * at most the entry for adding a person.
 */
export function moreItems(call: RunningCall, view: CallView, onAddPerson: () => void): MoreItem[] {
  if (view.isDemo || view.phase !== 'active') return [];
  // The two methods are handed over without their object and later called as plain functions, so
  // they must not depend on `this`.
  const forVideo: MoreItem[] = [
    { icon: 'cameraFlip', label: t('shared.call.flipCamera'), run: call.flipCamera },
    {
      icon: 'refresh',
      label: t('mob.call.reloadLabel'),
      hint: t('mob.call.reloadHint'),
      run: call.reloadVideo,
    },
  ];
  const add: MoreItem = {
    icon: 'personPlus',
    label: t('shared.call.addPerson'),
    // This item opens another sheet while its own is closing, so the opening is handed to
    // afterSheet and not called directly.
    run: () => afterSheet(onAddPerson),
  };
  return [
    ...(view.hasVideoLayout ? forVideo : []),
    ...(canAddPerson(view.record, call.meId) ? [add] : []),
  ];
}

export function CallMoreSheet({ items, onClose }: { items: MoreItem[]; onClose(): void }) {
  return (
    <Sheet
      flush
      title={t('shared.call.moreLabel')}
      closeLabel={t('shared.ui.close')}
      onClose={onClose}
    >
      {items.map(({ icon, label, hint, run }) => (
        <ListRow
          key={icon}
          icon={icon}
          title={label}
          subtitle={hint}
          chevron={false}
          onPress={() => {
            // The sheet closes before the item runs. Both may set the same state in FullView, and
            // a close that came second could clear the sheet that the item has just opened.
            onClose();
            run();
          }}
        />
      ))}
    </Sheet>
  );
}

/**
 * The code is spelled out for the screen reader, so that "4821" becomes "4 8 2 1" and isn't read
 * as one number. The image role makes the label stand for the big text.
 */
export function CodeSheet({ code, onClose }: { code: string; onClose(): void }) {
  return (
    <Sheet
      title={t('shared.call.securityCode')}
      closeLabel={t('shared.ui.close')}
      onClose={onClose}
    >
      <AppText
        role="img"
        aria-label={[...code].join(' ')}
        size={48}
        weight="700"
        cap="chrome"
        style={styles.code}
      >
        {code}
      </AppText>
      <AppText tone="fg-2" cap="none" style={styles.hint}>
        {t('shared.call.codeHint')}
      </AppText>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  code: { textAlign: 'center', letterSpacing: space.md, fontVariant: ['tabular-nums'] },
  hint: { textAlign: 'center' },
});
