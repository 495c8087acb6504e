/** What the three sections of the integrations sheet share: a secret's box and a loaded list. */

import type { ReactNode } from 'react';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Detail, Muted } from '#/ui/controls/texts';
import { Loaded } from '#/ui/feedback/Loaded';
import { Card } from '#/ui/layout/Card';
import { RowGroup } from '#/ui/layout/RowGroup';
import { copyWithToast } from '#/ui/overlays/copying';
import type { Load } from '#/ui/state/useLoad';
import { useTheme } from '#/ui/theme/theme';
import { MONO } from '#/ui/theme/tokens';

/**
 * Gives the sections of the integrations sheet a common name limit, a box for a fresh secret and a
 * list of loaded rows. SecretBox keeps no state: its parent renders it while there is a secret and
 * drops the secret in onDone. LoadedRows passes the load to Loaded and itself only chooses between
 * the rows and the empty text.
 */
export const NAME_MAX = 40;

export interface SecretBoxProps {
  secret: string;
  /** A command that uses the secret. */
  example: string;
  /** Keys of texts. */
  texts: { made: TextKey; copy: TextKey; copied: TextKey; example: TextKey };
  onDone(): void;
}

export function SecretBox({ secret, example, texts, onDone }: SecretBoxProps) {
  const t = useT();
  const { c } = useTheme();
  // Copying leaves the box open, so after a failure the user can try again or select the text by
  // hand.
  const copy = () => copyWithToast(secret, t(texts.copied), t('shared.invite.copyFailed'));
  return (
    <Card style={{ borderColor: c.accent }}>
      <AppText aria-live="polite" weight="600" cap="none">
        {t(texts.made)}
      </AppText>
      <AppText selectable size="small" cap="none" style={{ fontFamily: MONO }}>
        {secret}
      </AppText>
      <Button icon="copy" label={t(texts.copy)} onPress={copy} />
      <Detail mono selectable label={t(texts.example)} value={example} />
      <Button variant="secondary" label={t('shared.hook.saved')} onPress={onDone} />
    </Card>
  );
}

export interface LoadedRowsProps<Item> {
  load: Load<Item[]>;
  empty: string;
  /**
   * Must put a key on the element it returns, because items.map calls it directly.
   */
  children(item: Item): ReactNode;
}

export function LoadedRows<Item>({ load, empty, children }: LoadedRowsProps<Item>) {
  return (
    <Loaded load={load}>
      {(items) =>
        items.length ? <RowGroup>{items.map(children)}</RowGroup> : <Muted>{empty}</Muted>
      }
    </Loaded>
  );
}
