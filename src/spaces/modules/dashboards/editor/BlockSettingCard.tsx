/** One block in the layout editor: its title, whether it shows, and its place in the order. */
import type { ReactNode } from 'react';
import { useT } from '#/i18n/t';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import type { DashboardBlockSetting } from '#/spaces/modules/dashboards/types';
import { maxLabelLength } from '#/spaces/modules/fields/moduleFields';
import { Checkbox } from '#/ui/choices/Checkbox';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { IconButton } from '#/ui/controls/IconButton';
import { Heading } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Divider, Row, Stack } from '#/ui/layout/stacks';

export interface BlockSettingCardProps {
  /** The block's own title. */
  title: string;
  /**
   * Passed back whole on each change, with one member replaced, so members that this card doesn't
   * show are kept.
   */
  setting: DashboardBlockSetting;
  isFirst: boolean;
  isLast: boolean;
  onChange(setting: DashboardBlockSetting): void;
  /**
   * -1 moves the block towards the start and 1 towards the end. The card disables the arrow that
   * would leave the list, going by `isFirst` and `isLast`.
   */
  onMove(step: -1 | 1): void;
  /** For a block that the owner added. `builder` is there while its source is being edited. */
  custom?: { onEdit(): void; onRemove(): void; builder: ReactNode };
}

/**
 * Keeps no state of its own: the parent must pass the changed setting back in for an edit to show.
 */
export function BlockSettingCard(props: BlockSettingCardProps) {
  const { title, setting, isFirst, isLast, onChange, onMove, custom } = props;
  const t = useT();
  // Both arrows carry the block's title as their hint, because their labels are the same on every
  // card.
  const arrows = (
    <Row gap="xxs">
      <IconButton
        icon="arrowUp"
        label={t('shared.modules.layoutMoveUp')}
        accessibilityHint={title}
        disabled={isFirst}
        onPress={() => onMove(-1)}
      />
      <IconButton
        icon="arrowDown"
        label={t('shared.modules.layoutMoveDown')}
        accessibilityHint={title}
        disabled={isLast}
        onPress={() => onMove(1)}
      />
    </Row>
  );
  // The heading keeps the block's own title while the field edits the one in the setting, so an
  // owner can still tell which block a renamed card belongs to. Emptying the field stores '', not
  // undefined. The checkbox is the reverse of `hidden`: a setting without that member counts as
  // shown. The edit and remove buttons exist only with `custom`, and the divider only while there
  // is a builder below it.
  return (
    <Card nested>
      <Stack gap="xs">
        <Heading size="small" right={arrows}>
          {title}
        </Heading>
        <Field
          label={t('shared.modules.layoutTitle')}
          value={setting.title ?? ''}
          maxLength={maxLabelLength}
          onChangeText={(text) => onChange({ ...setting, title: text })}
        />
        <Checkbox
          label={t('shared.modules.layoutVisible')}
          hint={title}
          checked={!setting.hidden}
          onChange={(isShown) => onChange({ ...setting, hidden: !isShown })}
        />
      </Stack>
      {custom && (
        <ButtonRow>
          <Button
            size="sm"
            variant="secondary"
            label={t('shared.modules.builderEdit')}
            onPress={custom.onEdit}
          />
          <ConfirmButton
            destructive
            variant="danger-ghost"
            label={t('shared.modules.builderRemove')}
            question={t('shared.modules.builderRemoveConfirm')}
            onPress={custom.onRemove}
          />
        </ButtonRow>
      )}
      {!!custom?.builder && <Divider />}
      {custom?.builder}
    </Card>
  );
}
