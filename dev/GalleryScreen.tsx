/**
 * Every shared control in each of its states, for looking at while one changes them.
 * Opened in development only; its texts are for developers and stay untranslated.
 */
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { appearance } from '#/platform/appearance';
import { AppSwitch } from '#/ui/choices/AppSwitch';
import { OptionList } from '#/ui/choices/OptionList';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { iconShapes } from '#/ui/controls/iconPaths';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { TextField } from '#/ui/fields/TextField';
import { ConnectionBar } from '#/ui/frame/ConnectionBar';
import { Screen } from '#/ui/frame/Screen';
import { TabBar, type TabId } from '#/ui/frame/TabBar';
import { DialogHost } from '#/ui/overlays/DialogHost';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { MessageSheet } from '#/ui/overlays/MessageSheet';
import { Sheet } from '#/ui/overlays/Sheet';
import { toast } from '#/ui/overlays/toast';
import { Avatar } from '#/ui/pictures/Avatar';
import { Logo } from '#/ui/pictures/Logo';
import { PhotoZoom } from '#/ui/pictures/PhotoZoom';
import { useTheme } from '#/ui/theme/theme';
import { type ColorToken, fontSize, radius } from '#/ui/theme/tokens';

const nothing = () => {};
const ALL_TABS: readonly TabId[] = ['chats', 'calls', 'spaces', 'contacts', 'settings'];

/** `children` come from the folders above: their own galleries. */
export function GalleryScreen({ children }: { children?: ReactNode }) {
  const { c, name } = useTheme();
  return (
    <SafeAreaProvider
      initialMetrics={{
        frame: { x: 0, y: 0, width: 0, height: 0 },
        insets: { top: 0, right: 0, bottom: 0, left: 0 },
      }}
    >
      <ScrollView style={{ backgroundColor: c.bg }} contentContainerStyle={styles.page}>
        <View style={styles.head}>
          <AppText role="heading" size="display" weight="700" style={styles.fill}>
            Controls
          </AppText>
          <IconButton
            icon={name === 'dark' ? 'sun' : 'moon'}
            label="Light or dark"
            onPress={() => appearance.setScheme(name === 'dark' ? 'light' : 'dark')}
          />
        </View>
        <View style={styles.cards}>
          <Buttons />
          <Fields />
          <Choices />
          <Overlays />
          <People />
          <Frame />
          <Texts />
          <Colours />
          <Icons />
        </View>
        {children}
      </ScrollView>
      <DialogHost />
    </SafeAreaProvider>
  );
}

function Card({ title, children, wide }: { title: string; children: ReactNode; wide?: boolean }) {
  const { c } = useTheme();
  return (
    <View style={[styles.card, { backgroundColor: c.surface }, wide && styles.wide]}>
      <AppText role="heading" size="small" weight="600" tone="fg-3">
        {title}
      </AppText>
      {children}
    </View>
  );
}

function Buttons() {
  const kinds = [{}, { variant: 'secondary' }, { variant: 'danger' }] as const;
  const states = [{}, { disabled: true }, { busy: true }];
  return (
    <Card title="Buttons">
      {states.map((state, row) => (
        <View key={Object.keys(state)[0] ?? row} style={styles.row}>
          {kinds.map((kind) => (
            <Button
              key={Object.keys(kind)[0] ?? 'filled'}
              label={Object.keys(kind)[0] ?? 'Continue'}
              onPress={nothing}
              {...kind}
              {...state}
            />
          ))}
        </View>
      ))}
      <View style={styles.row}>
        <IconButton icon="search" label="Search" onPress={nothing} />
        <IconButton icon="more" label="More" onPress={nothing} />
        <IconButton icon="trash" label="Delete" onPress={nothing} disabled />
      </View>
      <LoadFailed onRetry={nothing} />
    </Card>
  );
}

function Fields() {
  const [text, setText] = useState('');
  return (
    <Card title="Fields">
      <View>
        <FieldLabel n={text.length} max={20} top={0}>
          Name
        </FieldLabel>
        <TextField value={text} onChangeText={setText} placeholder="Up to 20 characters" />
        <FieldLabel>Refused</FieldLabel>
        <TextField invalid defaultValue="not an address" start={<FieldIcon name="mail" />} />
        <FieldLabel n={190} max={200}>
          Long text
        </FieldLabel>
        <TextField multiline defaultValue="Several lines" />
        <FieldLabel n={200} max={200}>
          Not editable
        </FieldLabel>
        <TextField editable={false} defaultValue="Fixed" end={<FieldIcon name="lock" />} />
      </View>
    </Card>
  );
}

const FieldIcon = ({ name }: { name: IconName }) => (
  <View style={styles.fieldIcon}>
    <Icon name={name} size={20} />
  </View>
);

function Choices() {
  const [on, setOn] = useState(true);
  const [choice, setChoice] = useState('system');
  const options = ['system', 'light', 'dark'].map((value) => ({ value, label: value }));
  return (
    <Card title="Choices">
      <View>
        <SettingSwitchRow
          label="Notifications"
          help="A short help text that takes more than one line on a small phone."
          value={on}
          onChange={setOn}
        />
        <SettingSwitchRow label="Without help" value={!on} onChange={(next) => setOn(!next)} />
        <SettingSwitchRow label="Disabled" help="Does not react." value disabled onChange={setOn} />
      </View>
      <View style={styles.row}>
        <AppSwitch aria-label="Alone" value={on} onValueChange={setOn} />
        <AppSwitch aria-label="Alone, disabled" value={false} disabled />
      </View>
      <OptionList options={options} value={choice} onChange={setChoice} />
      <OptionList options={options.slice(0, 2)} value="light" onChange={setChoice} disabled />
    </Card>
  );
}

function Overlays() {
  const [open, setOpen] = useState<'sheet' | 'sticky' | 'actions' | 'menu'>();
  const close = () => setOpen(undefined);
  const ask = async () =>
    toast(
      (await confirmAsk('Delete this chat?', BODY, 'Delete', { destructive: true })) ? 'Yes' : 'No',
    );
  const three = ['Browser', 'Other app', 'Third choice'].map((text) => ({ text }));
  return (
    <Card title="Overlays">
      <View style={styles.wrap}>
        <Button variant="secondary" label="Sheet" onPress={() => setOpen('sheet')} />
        <Button variant="secondary" label="Sticky sheet" onPress={() => setOpen('sticky')} />
        <Button variant="secondary" label="Message actions" onPress={() => setOpen('actions')} />
        <Button variant="secondary" label="Menu" onPress={() => setOpen('menu')} />
        <Button variant="secondary" label="Notice" onPress={() => Alert.alert('Saved', BODY)} />
        <Button variant="secondary" label="Question" onPress={ask} />
        <Button
          variant="secondary"
          label="Three choices"
          onPress={() => Alert.alert('Open in maps', BODY, three, { cancelable: true })}
        />
        <Button variant="secondary" label="Toast" onPress={() => toast('Link copied')} />
      </View>
      {(open === 'sheet' || open === 'sticky') && (
        <Sheet title="A sheet" sticky={open === 'sticky'} onClose={close}>
          <View style={styles.sheetBody}>
            <TextField placeholder="A field" />
            <AppText cap="none" tone="fg-2">
              {BODY.repeat(open === 'sheet' ? 2 : 24)}
            </AppText>
            <View style={styles.row}>
              <Button variant="secondary" label="Cancel" onPress={close} />
              <Button label="Save" onPress={close} />
            </View>
          </View>
        </Sheet>
      )}
      <MessageSheet
        visible={open === 'actions' || open === 'menu'}
        onClose={close}
        onReact={toast}
        showReactions={open === 'actions'}
        title={open === 'menu' ? 'Chat with a name that is too long for one line of the sheet' : ''}
        actions={[
          { label: 'Reply', icon: 'reply', group: 0, onPress: nothing },
          { label: 'Forward', icon: 'forward', group: 0, onPress: nothing },
          { label: 'Copy text', icon: 'copy', group: 1, onPress: nothing },
          { label: 'No icon', group: 1, onPress: nothing },
          { label: 'Delete', icon: 'trash', danger: true, group: 3, onPress: nothing },
        ]}
      />
    </Card>
  );
}

const BODY = 'The messages are removed from this device. ';

function People() {
  const [zoomed, setZoomed] = useState(false);
  const names = ['Rani Prameswari', 'Budi', 'ÉCole Ωmega', '山田 太郎', ''];
  return (
    <Card title="Avatars and mark">
      <View style={styles.wrap}>
        {names.map((name, index) => (
          <Avatar key={name} name={name} hue={index * 71} online={index < 2} />
        ))}
      </View>
      <View style={styles.row}>
        {[20, 32, 64].map((size) => (
          <Avatar key={size} name="Rani Prameswari" hue={250} size={size} online />
        ))}
        <Avatar name="Rani Prameswari" hue={250} size={64} dark />
        <Button variant="secondary" label="Zoom" onPress={() => setZoomed(true)} />
      </View>
      <View style={styles.row}>
        <Logo size={72} />
        <Logo size={32} />
        <View style={styles.fill}>
          <AppText size="heading" weight="700">
            Quelmor
          </AppText>
        </View>
      </View>
      <PhotoZoom
        target={zoomed ? { name: 'Rani Prameswari', hue: 250 } : null}
        onClose={() => setZoomed(false)}
      />
    </Card>
  );
}

function Frame() {
  const { c } = useTheme();
  const [tab, setTab] = useState<TabId>('chats');
  return (
    <Card title="Frame">
      <View style={[styles.phone, { borderColor: c.line }]}>
        {(['offline', 'connecting', 'restored'] as const).map((state) => (
          <ConnectionBar key={state} state={state} top={0} left={0} right={0} onRetry={nothing} />
        ))}
        <Screen
          title="Chats"
          right={<IconButton icon="compose" label="New chat" onPress={nothing} />}
        />
        <Screen title="A page with a way back" onBack={nothing} backLabel="Back" />
        <TabBar tab={tab} onTab={setTab} unread={120} tabs={ALL_TABS} />
        <TabBar tab={tab} onTab={setTab} unread={3} tabs={['chats', 'contacts', 'settings']} />
      </View>
    </Card>
  );
}

function Texts() {
  return (
    <Card title="Text sizes">
      <View>
        {(Object.keys(fontSize) as (keyof typeof fontSize)[]).map((size) => (
          <AppText key={size} size={size}>
            {`${size} ${fontSize[size]}`}
          </AppText>
        ))}
      </View>
    </Card>
  );
}

function Colours() {
  const { c } = useTheme();
  return (
    <Card title="Colours">
      <View style={styles.wrap}>
        {(Object.keys(c) as ColorToken[]).map((token) => (
          <View key={token} style={styles.swatch}>
            <View style={[styles.patch, { backgroundColor: c[token], borderColor: c.line }]} />
            <AppText size="micro" tone="fg-3" numberOfLines={1}>
              {token}
            </AppText>
          </View>
        ))}
      </View>
    </Card>
  );
}

function Icons() {
  return (
    <Card title="Icons" wide>
      <View style={styles.wrap}>
        {(Object.keys(iconShapes) as IconName[]).map((name) => (
          <View key={name} style={styles.icon}>
            <Icon name={name} size={24} />
            <AppText size="micro" tone="fg-3" numberOfLines={1}>
              {name}
            </AppText>
          </View>
        ))}
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  page: { padding: 16, paddingBottom: 48, alignItems: 'center' },
  head: { flexDirection: 'row', alignItems: 'center', width: '100%', maxWidth: 1100 },
  fill: { flex: 1 },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: 16, width: '100%', maxWidth: 1100 },
  card: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 320,
    minWidth: 0,
    padding: 18,
    gap: 14,
    borderRadius: radius.xl,
  },
  wide: { flexBasis: '100%' },
  row: { flexDirection: 'row', gap: 10, alignItems: 'center' },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  fieldIcon: { paddingHorizontal: 12 },
  sheetBody: { paddingHorizontal: 18, gap: 14 },
  phone: { borderWidth: 1, borderRadius: radius.lg, overflow: 'hidden', height: 440 },
  swatch: { width: 76, gap: 4 },
  patch: { height: 36, borderRadius: radius.sm, borderWidth: 1 },
  icon: { width: 76, alignItems: 'center', gap: 4, paddingVertical: 6 },
});
