/** A group of settings: a small heading, a card of rows with lines between them, and help texts. */
import { Children, Fragment, isValidElement, type ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { space } from '#/ui/theme/tokens';
import { Card } from './Card';
import { Divider, Stack } from './stacks';

export interface RowGroupProps {
  title?: string;
  /** Between the heading and the card. */
  help?: string;
  /** Below the card. */
  note?: string;
  /** No card: the content brings its own frame. */
  bare?: boolean;
  /** A red heading, for actions that can't be undone. */
  danger?: boolean;
  children: ReactNode;
}

export function RowGroup({ title, help, note, bare, danger, children }: RowGroupProps) {
  return (
    <Stack gap="sm">
      {!!title && (
        <AppText
          heading={2}
          size="meta"
          weight="700"
          tone={danger ? 'danger' : 'fg-3'}
          style={[styles.text, styles.title]}
        >
          {title}
        </AppText>
      )}
      {!!help && <Muted style={styles.text}>{help}</Muted>}
      {bare ? children : <Card flush>{divided(children)}</Card>}
      {!!note && <Muted style={styles.text}>{note}</Muted>}
    </Stack>
  );
}

const divided = (children: ReactNode) =>
  Children.toArray(children)
    .filter(isValidElement)
    .map((row, index) => (
      <Fragment key={row.key}>
        {index > 0 && <Divider />}
        {row}
      </Fragment>
    ));

const styles = StyleSheet.create({
  text: { paddingHorizontal: space.xs },
  title: { textTransform: 'uppercase', letterSpacing: 0.5 },
});
