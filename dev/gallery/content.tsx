/** The gallery's rows, cards and feedback. */
import { useState } from 'react';
import { View } from 'react-native';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { Detail, Heading } from '#/ui/controls/texts';
import { Badge, CountBadge } from '#/ui/feedback/Badge';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Notice } from '#/ui/feedback/Notice';
import { ProgressBar } from '#/ui/feedback/ProgressBar';
import { Skeleton, SkeletonBlock } from '#/ui/feedback/Skeleton';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { PersonRow } from '#/ui/layout/PersonRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Section } from '#/ui/layout/Section';
import { Row, Stack } from '#/ui/layout/stacks';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { Exhibit, nothing } from './Exhibit';

/**
 * The rows differ in what fills them: a value, a subtitle with a badge, a switch or the danger
 * tone. The people below show a right-hand badge, a check mark and an action button of its own
 * beside the row's press.
 */
export function Rows() {
  // One state serves both the read receipts switch and the checked person, so changing either one
  // moves the other as well.
  const [on, setOn] = useState(true);
  return (
    <Exhibit title="Rows">
      <RowGroup title="Privacy" note="A note below the group.">
        <ListRow icon="eye" title="Last seen" value="Everybody" onPress={nothing} />
        <ListRow
          icon="devices"
          title="Devices"
          subtitle="Where you are signed in"
          right={<Badge label="3" />}
          onPress={nothing}
        />
        <SettingSwitchRow label="Read receipts" value={on} onChange={setOn} />
        <ListRow icon="logout" tone="danger" title="Sign out" onPress={nothing} />
      </RowGroup>
      <View>
        <PersonRow
          person={{ name: 'Rani Prameswari', hue: 250, online: true }}
          subtitle="online"
          right={<Badge tone="accent" label="Admin" />}
          onPress={nothing}
        />
        <PersonRow person={{ name: 'Budi', hue: 30 }} checked={on} onPress={() => setOn(!on)} />
        <PersonRow
          person={{ name: 'Citra', hue: 140 }}
          onPress={nothing}
          actions={<IconButton icon="phone" label="Call" onPress={nothing} />}
        />
      </View>
    </Exhibit>
  );
}

/**
 * Cards hold fixed sample data, and nothing here changes when pressed. The progress value is a
 * fraction of one that matches the text above it: 640,000 of 1,000,000 is 0.64. The tones need `as
 * const`, because a plain array would widen them to `string`, which the badge's `tone` need not
 * accept. Avatar hues are spread by index, 83 apart: 0, 83, 166 and 249.
 */
export function Cards() {
  return (
    <Exhibit title="Cards">
      <Heading right={<TextButton label="Add" icon="plus" onPress={nothing} />}>Budgets</Heading>
      <Card>
        <Detail label="Groceries" value="Rp 640,000 of Rp 1,000,000" />
        <ProgressBar label="Groceries" value={0.64} />
        <Card nested>
          <Detail label="Hash" value="a41f09c277be" mono selectable />
        </Card>
      </Card>
      <Section title="More options" summary="Closes on Friday">
        <Field label="Limit" />
      </Section>
      <Row wrap>
        {(['neutral', 'accent', 'success', 'warn', 'danger'] as const).map((tone) => (
          <Badge key={tone} tone={tone} label={tone} />
        ))}
        <CountBadge count={120} />
      </Row>
      <Row wrap>
        {['notes', 'ledger', 'draw', 'form'].map((type, index) => (
          <SpaceAvatar key={type} type={type} hue={index * 83} />
        ))}
      </Row>
    </Exhibit>
  );
}

/**
 * The notices vary one part at a time: dismiss button, action, title, tone and icon. The first
 * names no tone and the last no icon, so they show what `Notice` does by itself. Dismissing runs
 * `nothing`, so the notice stays on the page and can be pressed again. In the skeleton one block
 * sets only its width and the other only its height, which leaves the missing measure to the
 * block's own default.
 */
export function Feedback() {
  return (
    <Exhibit title="Feedback">
      <Notice icon="info" onDismiss={nothing}>
        Only you can see this.
      </Notice>
      <Notice tone="neutral" icon="wifiOff" action={{ label: 'Try again', onPress: nothing }}>
        Not connected.
      </Notice>
      <Notice tone="success" icon="checkCircle">
        The backup is complete.
      </Notice>
      <Notice tone="warn" icon="alert" title="The key has changed">
        Compare the safety number.
      </Notice>
      <Notice tone="danger">This cannot be undone.</Notice>
      <Skeleton>
        <Stack gap="sm">
          <SkeletonBlock width="35%" />
          <SkeletonBlock height={48} />
        </Stack>
      </Skeleton>
      <LoadFailed onRetry={nothing} />
    </Exhibit>
  );
}
