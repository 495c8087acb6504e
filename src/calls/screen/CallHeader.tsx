/** The top of the call screen: the minimise button, how the call is protected, and its code. */
import { StyleSheet, View } from 'react-native';
import type { CallView } from '#/calls/running/callView';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { radius, space, TOUCH } from '#/ui/theme/tokens';
import { CallText, FAINT, SHADE, WHITE } from './callLook';

export interface CallHeaderProps {
  view: CallView;
  /**
   * Undefined leaves out the pill with the code.
   */
  code?: string;
  onMinimize(): void;
  onCode(): void;
}

/**
 * The order of the checks matters. A demo is named first, whatever else the view says. A direct
 * call that is not yet active still gets the transit text, because the path is read only once the
 * phase is active. From then on 'relay' gives the relay text, and any other path, even one that
 * isn't set, gives the direct text.
 */
function protectionKey({ isDemo, isDirect, phase, media }: CallView): TextKey {
  if (isDemo) return 'shared.call.demo';
  if (!isDirect || phase !== 'active') return 'shared.call.encryptedTransit';
  return media.path === 'relay' ? 'shared.call.viaRelay' : 'shared.call.direct';
}

/**
 * The two side boxes have the same fixed size, and the right one stays empty, so the pills between
 * them are centred on the screen. The left box keeps its place when the call isn't under way and
 * the minimise button is gone, so nothing shifts when the button appears.
 */
export function CallHeader({ view, code, onMinimize, onCode }: CallHeaderProps) {
  const t = useT();
  return (
    <View style={styles.header}>
      <View style={styles.side}>
        {view.isUnderWay && (
          <IconButton
            icon="chevronDown"
            size={26}
            color={WHITE}
            label={t('shared.call.minimize')}
            onPress={onMinimize}
          />
        )}
      </View>
      <View style={styles.pills}>
        <View style={[styles.pill, { backgroundColor: SHADE }]}>
          <Icon name="lock" size={13} color={WHITE} />
          <CallText isDim size="meta" cap="chrome" style={styles.text}>
            {t(protectionKey(view))}
          </CallText>
        </View>
        {code !== undefined && (
          <Tap
            role="button"
            feedback="onFill"
            aria-label={`${t('shared.call.securityCode')} ${code}`}
            accessibilityHint={t('shared.call.codeHint')}
            hitSlop={space.sm}
            onPress={onCode}
            style={[styles.pill, { backgroundColor: FAINT }]}
          >
            <CallText size="meta" weight="600" cap="chrome">
              {t('shared.call.code', { code })}
            </CallText>
          </Tap>
        )}
      </View>
      <View style={styles.side} />
    </View>
  );
}

/**
 * The pills wrap onto a second line when they don't fit side by side. One pill is never wider than
 * the row, and its text shrinks within it, so a long translation can't push the header apart.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', padding: space.sm },
  side: { width: TOUCH, height: TOUCH },
  pills: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignContent: 'center',
    justifyContent: 'center',
    gap: space.xs,
  },
  pill: {
    minHeight: 28,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
  text: { flexShrink: 1 },
});
