/** The gallery's sheets, dialogs, pages and bars. */
import { useState } from 'react';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Fab } from '#/ui/controls/Fab';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Loaded } from '#/ui/feedback/Loaded';
import { Field } from '#/ui/fields/Field';
import { Body } from '#/ui/frame/Body';
import { ConnectionBar } from '#/ui/frame/ConnectionBar';
import { Page, PageModal } from '#/ui/frame/Page';
import { Screen } from '#/ui/frame/Screen';
import { TabBar, type TabId } from '#/ui/frame/TabBar';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { MessageSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { Sheet } from '#/ui/overlays/Sheet';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { Exhibit, nothing } from './Exhibit';

/**
 * The space at the end keeps the sentences apart when the text is repeated to make a long body.
 */
const BODY = 'The messages are removed from this device. ';
const TABS: readonly TabId[] = ['chats', 'calls', 'spaces', 'contacts', 'settings'];
/**
 * Covers the uneven cases of a menu: an action without an icon, a dangerous one, and group numbers
 * with a gap, since 0 and 1 are followed by 3.
 */
const ACTIONS: readonly SheetAction[] = [
  { label: 'Reply', icon: 'reply', group: 0, onPress: nothing },
  { label: 'Copy text', icon: 'copy', group: 1, onPress: nothing },
  { label: 'No icon', group: 1, onPress: nothing },
  { label: 'Delete', icon: 'trash', danger: true, group: 3, onPress: nothing },
];
/**
 * Each name is a button's label, a key and the value that `open` is compared with. `as const`
 * turns the list into the type of `open`, so a renamed entry makes the comparisons below fail to
 * compile.
 */
const OVERLAYS = ['Form sheet', 'Sub-pages', 'Page', 'Message actions'] as const;

export function Overlays() {
  // One value for all four overlays, so at most one of them is open; undefined means none. The
  // question and the three choices are opened by a call and don't use it.
  const [open, setOpen] = useState<(typeof OVERLAYS)[number]>();
  const close = () => setOpen(undefined);
  // Shows the answer as text in a toast, so that the developer can see what the promise gave.
  const ask = async () =>
    toast(String(await confirmAsk('Delete this chat?', BODY, 'Delete', { destructive: true })));
  const choices = ['Browser', 'Other app', 'Third choice'].map((text) => ({ text }));
  // The two sheets and the page are mounted only while open, so a typed name or an opened sub-page
  // is forgotten on closing. `MessageSheet` stays mounted and is told through `visible`.
  return (
    <Exhibit title="Overlays">
      <ButtonRow>
        {OVERLAYS.map((name) => (
          <Button key={name} variant="secondary" label={name} onPress={() => setOpen(name)} />
        ))}
        <Button variant="secondary" label="Question" onPress={ask} />
        <Button
          variant="secondary"
          label="Three choices"
          onPress={() => Alert.alert('Open in maps', BODY, choices, { cancelable: true })}
        />
      </ButtonRow>
      {open === 'Form sheet' && <FormSheet onClose={close} />}
      {open === 'Sub-pages' && <SubPages onClose={close} />}
      {open === 'Page' && (
        <PageModal title="A page" onBack={close} footer={<Button label="Done" onPress={close} />}>
          <Body>
            <AppText cap="none">{BODY.repeat(60)}</AppText>
          </Body>
        </PageModal>
      )}
      <MessageSheet
        visible={open === 'Message actions'}
        onClose={close}
        onReact={toast}
        actions={ACTIONS}
      />
    </Exhibit>
  );
}

/**
 * Stays pending for 800 ms and then rejects, never resolving, so that both the busy and the failed
 * state can be seen. `setTimeout` hands its third argument to `reject`, which makes the error the
 * reason.
 */
const failLater = () => new Promise((_, reject) => setTimeout(reject, 800, new Error('refused')));

/**
 * A sheet with unsaved input and a save that is refused. Pressing Save runs `failLater` through
 * `useAction`, whose `busy` goes to the button and whose `error` goes to the text above the
 * buttons.
 */
function FormSheet({ onClose }: { onClose(): void }) {
  // Any text makes the sheet dirty, and emptying the field makes it clean again. It also changes
  // the body from 2 repeats to 60, so typing shows the sheet with short and with long content.
  const [name, setName] = useState('');
  const save = useAction();
  return (
    <Sheet
      title="Rename"
      onClose={onClose}
      dirty={name !== ''}
      footer={
        <>
          <ErrorText>{save.error}</ErrorText>
          <ButtonRow>
            <Button variant="secondary" label="Cancel" onPress={onClose} />
            <Button label="Save" busy={save.busy} onPress={() => save.run(failLater)} />
          </ButtonRow>
        </>
      }
    >
      <Field
        label="New name"
        value={name}
        onChangeText={setName}
        hint="Saving always fails here."
      />
      <Muted>{BODY.repeat(name ? 60 : 2)}</Muted>
    </Sheet>
  );
}

/**
 * One sheet stays mounted while its title, back button and content change with `isInside`. Going
 * back returns to the list, while closing leaves the sheet altogether.
 */
function SubPages({ onClose }: { onClose(): void }) {
  const [isInside, setInside] = useState(false);
  // There is nothing to load until the sub-page is opened. As `failLater` never succeeds, the
  // render function given to `Loaded` has no data to draw and returns null.
  const load = useLoad(isInside ? failLater : undefined, []);
  return (
    <Sheet
      flush
      height="60%"
      title={isInside ? 'Members' : 'Group'}
      onClose={onClose}
      onBack={isInside ? () => setInside(false) : undefined}
    >
      {isInside ? (
        <Loaded load={load}>{() => null}</Loaded>
      ) : (
        <ListRow icon="people" title="Members" value="12" onPress={() => setInside(true)} />
      )}
    </Sheet>
  );
}

/**
 * The fixed height of 440 gives the framed screen and page a bounded area; the gallery itself
 * scrolls and so has no height for them to fill.
 */
export function Frames() {
  // Moves only the bar's selection; the screen above it stays on its fixed title.
  const [tab, setTab] = useState<TabId>('chats');
  return (
    <>
      <Exhibit title="Screen">
        <Card flush style={{ height: 440 }}>
          {(['offline', 'connecting', 'restored'] as const).map((state) => (
            <ConnectionBar key={state} state={state} top={0} left={0} right={0} onRetry={nothing} />
          ))}
          <Screen
            title="Chats"
            right={<IconButton icon="compose" label="New chat" onPress={nothing} />}
          />
          <TabBar tab={tab} onTab={setTab} unread={120} tabs={TABS} />
        </Card>
      </Exhibit>
      <Exhibit title="Page">
        <Card flush style={{ height: 440 }}>
          <Page
            title="Notes"
            onBack={nothing}
            right={<TextButton label="Edit" onPress={nothing} />}
          >
            <Body flush>
              <EmptyState
                icon="notebook"
                title="No notes yet"
                hint="Everybody in this space can read them."
              />
            </Body>
            <Fab label="New note" onPress={nothing} />
          </Page>
        </Card>
      </Exhibit>
    </>
  );
}
