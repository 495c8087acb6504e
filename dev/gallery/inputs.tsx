/** The gallery's buttons, fields and choices. */
import { useState } from 'react';
import { View } from 'react-native';
import { Checkbox } from '#/ui/choices/Checkbox';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { OptionList } from '#/ui/choices/OptionList';
import { Segmented } from '#/ui/choices/Segmented';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { Tile } from '#/ui/controls/Tile';
import { DayPicker } from '#/ui/fields/DayPicker';
import { Field } from '#/ui/fields/Field';
import { PickRow } from '#/ui/fields/PickRow';
import { SearchField } from '#/ui/fields/SearchField';
import { WhenFields } from '#/ui/fields/WhenFields';
import { Row } from '#/ui/layout/stacks';
import { Exhibit, nothing } from './Exhibit';

const VARIANTS = ['primary', 'secondary', 'danger', 'danger-ghost', 'ghost'] as const;
/**
 * Shared by the pick row, the segmented control and the option list. Both `account` and `choice`
 * start at 'cash', so that value has to stay in the list. Only the first option has a `sub`, which
 * shows options with and without a second text side by side.
 */
const OPTIONS = [
  { value: 'cash', label: 'Cash', sub: 'IDR' },
  { value: 'bank', label: 'Bank' },
  { value: 'card', label: 'Card' },
];

/**
 * Buttons appear in every listed variant, then disabled, busy and small. The second tile has no
 * `disabled` property: leaving out its `onPress` is what stands for disabled there.
 */
export function Buttons() {
  return (
    <Exhibit title="Buttons">
      <ButtonRow>
        {VARIANTS.map((variant) => (
          <Button key={variant} label={variant} variant={variant} onPress={nothing} />
        ))}
      </ButtonRow>
      <ButtonRow>
        <Button label="Disabled" disabled onPress={nothing} />
        <Button label="Busy" busy onPress={nothing} />
      </ButtonRow>
      <Row wrap>
        <Button label="Small" size="sm" variant="secondary" icon="download" onPress={nothing} />
        <Button
          label="Saving"
          size="sm"
          variant="secondary"
          icon="download"
          busy
          onPress={nothing}
        />
      </Row>
      <Row wrap>
        <TextButton label="Text button" onPress={nothing} />
        <IconButton icon="search" label="Search" onPress={nothing} />
        <IconButton icon="trash" label="Delete" danger onPress={nothing} />
        <IconButton icon="refresh" label="Refresh" busy onPress={nothing} />
      </Row>
      <Row>
        <Tile icon="people" label="New group" onPress={nothing} />
        <Tile icon="link" label="Disabled" />
      </Row>
    </Exhibit>
  );
}

export function Fields() {
  // 17 characters against a `maxLength` of 20, so three more fit before the limit is reached. The
  // count is `text.length`, which counts UTF-16 units: an emoji outside the basic plane adds 2.
  const [text, setText] = useState('Seventeen letters');
  const [search, setSearch] = useState('');
  const [account, setAccount] = useState('cash');
  // The caller owns whether the list is open. `onPick` stores the account without touching this
  // flag, so the list opens and closes here only when the row calls `onToggle`.
  const [isOpen, setOpen] = useState(false);
  // Name, search and account are controlled by the states above. Amount and Key only get a
  // `defaultValue` and keep later text themselves, so the error under Amount is fixed and stays
  // whatever is typed.
  return (
    <Exhibit title="Fields">
      <SearchField value={search} onChange={setSearch} placeholder="Search" />
      <Field
        label="Name"
        hint="Others see it."
        value={text}
        onChangeText={setText}
        maxLength={20}
        count={text.length}
      />
      <Field label="Amount" suffix="IDR" defaultValue="12,5x" error="This is not a number." />
      <Field label="Key" mono editable={false} defaultValue="a41f 09c2 77be" />
      <Field label="Note" multiline placeholder="Several lines" />
      <PickRow
        label="Account"
        options={OPTIONS}
        value={account}
        onPick={setAccount}
        open={isOpen}
        onToggle={() => setOpen(!isOpen)}
      />
    </Exhibit>
  );
}

export function Choices() {
  // Drives two chips, a checkbox and the switch, so these four flip together and their looks can
  // be compared in both positions. The disabled checkbox has a fixed `checked` of false and
  // doesn't follow.
  const [on, setOn] = useState(true);
  // The segmented control and the option list share this value: picking in one selects the same
  // option in the other.
  const [choice, setChoice] = useState('cash');
  return (
    <Exhibit title="Choices">
      <Segmented label="Account" options={OPTIONS} value={choice} onChange={setChoice} />
      <ChipRow>
        <Chip label="Selected" on={on} onPress={() => setOn(!on)} />
        <Chip label="Checkbox" role="checkbox" on={on} onPress={() => setOn(!on)} />
        <Chip label="Unread" count="12" onPress={nothing} />
        <Chip label="Budi" endIcon="close" onPress={nothing} />
        <Chip label="Disabled" icon="tag" disabled onPress={nothing} />
      </ChipRow>
      <View>
        <Checkbox label="Checkbox" help="With a second line." checked={on} onChange={setOn} />
        <Checkbox label="Disabled" checked={false} disabled onChange={setOn} />
        <SettingSwitchRow
          label="Notifications"
          help="Calls still ring."
          value={on}
          onChange={setOn}
        />
      </View>
      <OptionList label="Account" options={OPTIONS} value={choice} onChange={setChoice} />
    </Exhibit>
  );
}

export function Dates() {
  // A fixed day keeps the starting selection the same whenever the gallery is opened. The earliest
  // allowed day is 5 February, nine days before it, so the same month has days on both sides of
  // the limit.
  const [day, setDay] = useState('2028-02-14');
  // Days and time are separate states with a callback each, so changing one leaves the other
  // alone. Neither is tied to `day` in the picker below.
  const [days, setDays] = useState(0);
  const [time, setTime] = useState('09:00');
  return (
    <Exhibit title="Dates">
      <WhenFields days={days} time={time} onDays={setDays} onTime={setTime} />
      <DayPicker value={day} onPick={setDay} min="2028-02-05" />
    </Exhibit>
  );
}
