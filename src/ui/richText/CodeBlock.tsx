/** A block of code in a message: a snippet that opens as a file, or the whole text. */

import { StyleSheet, Text, View } from 'react-native';
import { useT } from '#/i18n/t';
import { codeOpens, snippetOf } from '#/model/messages/messageBlocks';
import { copyWithToast } from '#/ui/overlays/copying';
import { space } from '#/ui/theme/tokens';
import { BlockButton } from './BlockButton';
import { drawingKey } from './drawingKey';
import type { TextLook } from './textLook';

export interface CodeBlockProps {
  code: string;
  lang: string;
  look: TextLook;
  /** Content protection: hides the copy button. */
  locked: boolean;
  /** Shows long code as a snippet and the rest elsewhere. */
  onOpen?(): void;
  onDraw?(): void;
}

export function CodeBlock({ code, lang, look, locked, onOpen, onDraw }: CodeBlockProps) {
  const t = useT();
  const isCut = onOpen !== undefined && codeOpens(code, lang);
  const drawing = drawingKey(code, lang);
  const onFull = onOpen ? (isCut || drawing) && onOpen : drawing && onDraw;
  const copy = () => copyWithToast(code, t('shared.md.copied'));
  return (
    <View style={look.code}>
      <Text style={look.codeText}>{isCut ? snippetOf(code) : code}</Text>
      {(onFull || !locked) && (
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
  copy: { marginLeft: 'auto' },
});
