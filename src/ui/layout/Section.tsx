/** A box that opens and closes. Its body stays mounted while closed, so fields keep their state. */
import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '#/ui/controls/Icon';
import { GUTTER, space } from '#/ui/theme/tokens';
import { Card } from './Card';
import { ListRow } from './ListRow';
import { RowInset } from './rowInset';

export interface SectionProps {
  title: string;
  summary?: string;
  icon?: IconName;
  defaultOpen?: boolean;
  /** Opens the section when it becomes true, for example to show an error inside. */
  openWhen?: boolean;
  /** With `onToggle`, the caller owns the state: for sections of which one is open at a time. */
  open?: boolean;
  onToggle?(open: boolean): void;
  children: ReactNode;
}

export function Section(props: SectionProps) {
  const { title, summary, icon, defaultOpen = false, openWhen = false, onToggle, children } = props;
  const [ownOpen, setOwnOpen] = useState(defaultOpen || openWhen);
  useEffect(() => {
    if (openWhen) setOwnOpen(true);
  }, [openWhen]);
  const isOpen = props.open ?? ownOpen;
  const toggle = () => {
    setOwnOpen(!isOpen);
    onToggle?.(!isOpen);
  };
  return (
    <Card flush>
      <ListRow title={title} subtitle={summary} icon={icon} expanded={isOpen} onPress={toggle} />
      <View style={[styles.body, !isOpen && styles.hidden]}>
        <RowInset value={0}>{children}</RowInset>
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  body: { gap: space.md, padding: GUTTER, paddingTop: space.xs },
  hidden: { display: 'none' },
});
