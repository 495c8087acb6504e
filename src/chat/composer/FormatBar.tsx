/** The format buttons that appear below the text field while text is selected. */
import { StyleSheet, View } from 'react-native';
import { useChatState, useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { FORMATS } from '#/model/text/formatText';
import { IconButton } from '#/ui/controls/IconButton';
import { keepFocus } from '#/ui/controls/keepFocus';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

/**
 * A press hands the format to composing.format, which rewrites the text and stores the range it
 * gets back as the new selection. The bar can therefore stay open for a second format on the same
 * words.
 */
export function FormatBar() {
  const t = useT();
  const { c } = useTheme();
  const { composing } = useChatView();
  // An equal start and end is just a cursor. The end is also checked against the text, because
  // sending empties the text but leaves the selection: after "Hello" is sent with 0 to 5 selected,
  // 5 exceeds the new length 0 and the bar goes away.
  const hasSelection = useChatState(
    ({ selection, text }) =>
      selection && selection.end > selection.start && selection.end <= text.length,
  );
  if (!hasSelection) return null;
  return (
    <View
      role="toolbar"
      aria-label={t('shared.format.toolbar')}
      style={[styles.bar, { borderTopColor: c.divider }]}
    >
      {FORMATS.map((format) => (
        <IconButton
          {...keepFocus}
          key={format}
          icon={format}
          size={20}
          label={t(`shared.format.${format}`)}
          onPress={() => composing.format(format)}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    paddingHorizontal: space.xs,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
});
