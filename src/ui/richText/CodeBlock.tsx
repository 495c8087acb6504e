/** A block of code in a message: a snippet that opens as a file, or the whole text. */

import { StyleSheet, Text, View } from 'react-native';
import { useT } from '#/i18n/t';
import { type BlockRange, codeOpens, snippetOf } from '#/model/messages/messageBlocks';
import { copyWithToast } from '#/ui/overlays/copying';
import { space } from '#/ui/theme/tokens';
import { BlockButton } from './BlockButton';
import { drawingKey } from './drawingKey';
import type { TextLook } from './textLook';

export interface CodeBlockProps {
  code: string;
  lang: string;
  /** Only the last piece has the buttons, which act on the whole code. */
  range?: BlockRange;
  look: TextLook;
  /** Content protection: hides the copy button. */
  locked: boolean;
  /** Shows long code as a snippet and the rest elsewhere. */
  onOpen?(): void;
  onDraw?(): void;
}

export function CodeBlock({ code, lang, range, look, locked, onOpen, onDraw }: CodeBlockProps) {
  const t = useT();
  const isCut = onOpen !== undefined && codeOpens(code, lang);
  const drawing = drawingKey(code, lang);
  const onFull = onOpen ? (isCut || drawing) && onOpen : drawing && onDraw;
  const copy = () => copyWithToast(code, t('shared.md.copied'));
  const { from, to } = range ?? { from: 0, to: code.length };
  const isLast = to === code.length;
  return (
    <View style={[look.code, from > 0 && styles.openAbove, !isLast && styles.openBelow]}>
      <Text style={look.codeText}>{isCut ? snippetOf(code) : code.slice(from, to)}</Text>
      {isLast && (onFull || !locked) && (
        <View style={styles.buttons}>
          {onFull && (
            <BlockButton
              label={t(drawing ?? 'shared.preview.openFull')}
              color={look.buttonInk}
              onPress={onFull}
            />
          )}
          {!locked && (
            <View style={styles.copy}>
              <BlockButton
                icon="copy"
                label={t('shared.md.copy')}
                color={look.buttonInk}
                onPress={copy}
              />
            </View>
          )}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.lg, rowGap: 6 },
  openAbove: { paddingTop: 0, borderTopLeftRadius: 0, borderTopRightRadius: 0 },
  openBelow: { paddingBottom: 0, borderBottomLeftRadius: 0, borderBottomRightRadius: 0 },
  copy: { marginLeft: 'auto' },
});
