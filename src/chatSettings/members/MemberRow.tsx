/** A person in a list of members or subscribers, with their role and the changes on offer. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { MemberRole } from '#/model/records';
import { TextButton } from '#/ui/controls/TextButton';
import { Badge } from '#/ui/feedback/Badge';
import { ListRow, type ListRowProps } from '#/ui/layout/ListRow';
import { Row } from '#/ui/layout/stacks';
import { space } from '#/ui/theme/tokens';
import { confirmChange, type MemberChange } from './roles';

export interface MemberRowProps extends Pick<ListRowProps, 'left' | 'label' | 'onPress'> {
  name: string;
  memberRole: MemberRole;
  changes?: readonly MemberChange[];
  /** Disables granting and revoking admin rights. */
  busy?: boolean;
  /** Called once the user has confirmed. */
  onChange?(change: MemberChange): void;
}

export function MemberRow({
  name,
  memberRole,
  changes = [],
  busy,
  onChange,
  ...row
}: MemberRowProps) {
  const t = useT();
  const badge = memberRole !== 'member' && (
    <Badge
      tone={memberRole === 'owner' ? 'accent' : 'neutral'}
      label={t(memberRole === 'owner' ? 'mob.group.owner' : 'mob.group.admin')}
    />
  );
  const buttons = changes.map((change) => (
    <TextButton
      key={change.label}
      size="small"
      tone={change.role ? 'accent' : 'danger'}
      label={t(change.label)}
      accessibilityLabel={`${t(change.label)}: ${name}`}
      disabled={busy && (change.role === 'admin' || change.role === 'member')}
      onPress={async () => (await confirmChange(change, name)) && onChange?.(change)}
      style={changes.length > 1 && styles.narrow}
    />
  ));
  // One button fits beside the name; several get a line of their own.
  const beside = buttons.length === 1 && buttons;
  return (
    <View>
      <ListRow
        title={name}
        numberOfLines={1}
        chevron={false}
        right={badge}
        actions={beside}
        {...row}
      />
      {buttons.length > 1 && (
        <Row wrap gap="xxs" style={styles.changes}>
          {buttons}
        </Row>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  changes: { justifyContent: 'flex-end', paddingHorizontal: space.sm, marginTop: -space.sm },
  narrow: { paddingHorizontal: space.sm },
});
