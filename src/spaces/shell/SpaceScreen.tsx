/**
 * The screen of one open space: header, sync banner, the body of its type, and its sheets. The app
 * mounts a new one for each space.
 */
import { useMemo, useState } from 'react';
import { Keyboard, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { useSpace } from '#/spaces/core/sync/useSpace';
import { todayYmd } from '#/spaces/core/values/dates';
import { SpaceHostContext, SpaceShellContext } from '#/spaces/kit/spaceContexts';
import type { BodyChat, SpaceHost, SpaceMenuItem, SpaceShell } from '#/spaces/kit/types';
import { chatBack, useHolder } from '#/ui/frame/backHolder';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { useStable } from '#/ui/state/useStable';
import { useTheme } from '#/ui/theme/theme';
import { SpaceBody } from './SpaceBody';
import { SpaceHeader } from './SpaceHeader';
import { type SheetName, SpaceSheets } from './SpaceSheets';
import { SyncBanner } from './SyncBanner';
import type { SpaceScreenProps } from './types';
import { useMemberNames } from './useMemberNames';
import { type Roster, useRoster } from './useRoster';

/**
 * Brings together the synced space, the roster and whatever the body registers, and hands them to
 * the parts of the screen. The banner and the body share one handle from useSpace. The two
 * contexts wrap the sheets as well as the body, so both read the same host and shell. One state
 * value names the open sheet, so there is at most one: the header's buttons set it, and
 * SpaceSheets changes or clears it.
 */
export function SpaceScreen({ people: latestPeople, ...given }: SpaceScreenProps) {
  // The account lists the people anew with every message in any chat.
  const people = useStable(latestPeople);
  // The stable list is put back into the props because useHost and SpaceSheets read it from there.
  const props = { ...given, people };
  const { chat, meId, onBack } = props;
  const { c } = useTheme();
  const { top, right, bottom, left } = useSafeAreaInsets();
  const space = useSpace({
    chatId: chat.id,
    type: chat.spaceType ?? 'notes',
    role: chat.role,
    rev: chat.rev,
    lastSeq: chat.lastSeq,
    meId,
    transport: chatApi,
    outbox: props.outbox,
    cache: props.local,
  });
  const roster = useRoster(chat, props.rosterCache);
  const host = useHost(props, roster);
  // bodyChatOf makes a new object on each render, which alone would defeat the memo of SpaceBody.
  // It leaves out fields such as lastSeq, so a change in those doesn't reach the body by this way.
  const bodyChat = useStable(bodyChatOf(chat));
  const { shell, bodyItems, goBack } = useShell();
  const [sheet, setSheet] = useState<SheetName>();
  const open = (name: SheetName) => {
    Keyboard.dismiss();
    setSheet(name);
  };
  const insets = { paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left };
  return (
    <SpaceHostContext value={host}>
      <SpaceShellContext value={shell}>
        <KeyboardSafe coverable={bottom} style={{ backgroundColor: c.surface }}>
          <View style={{ flex: 1, ...insets }}>
            <SpaceHeader
              chat={chat}
              onBack={() => goBack() || onBack()}
              onInfo={() => open('info')}
              onMembers={() => open('members')}
              onMenu={() => open('menu')}
            />
            <SyncBanner {...space} />
            <View style={{ flex: 1 }}>
              <SpaceBody {...{ meId, space, people }} chat={bodyChat} today={todayYmd()} />
            </View>
          </View>
        </KeyboardSafe>
        <SpaceSheets {...props} {...{ roster, bodyItems, sheet }} onSheet={setSheet} />
      </SpaceShellContext>
    </SpaceHostContext>
  );
}

const bodyChatOf = ({ id, name, role, memberIds }: ChatRow): BodyChat => ({
  id,
  name,
  role,
  memberIds,
});

function useHost(props: SpaceScreenProps, { members }: Roster) {
  const { chat, people, chats, onShareText, local } = props;
  const someone = useT()('mob.space.someone');
  const memberNames = useMemberNames(chat.id, members, local);
  const nameOf = useMemo(() => {
    // Later entries win in a Map, so a name from memberNames replaces the one from people for the
    // same id. An id with no name, or an empty one, becomes the general word for someone.
    const names = new Map([...people.map(({ id, name }) => [id, name] as const), ...memberNames]);
    return (userId: UserId) => names.get(userId) || someone;
  }, [memberNames, people, someone]);
  return useMemo<SpaceHost>(
    () => ({
      members,
      memberNames,
      nameOf,
      shareTargets: chats,
      shareText: onShareText,
      store: local,
    }),
    [members, memberNames, nameOf, chats, onShareText, local],
  );
}

/** Collects the back handlers and menu entries of the body. */
function useShell() {
  // Undefined until the body calls setMenu; the menu then has only the entries of the shell.
  const [bodyItems, setMenu] = useState<readonly SpaceMenuItem[]>();
  // Made once by the state initialiser, so shell and goBack stay the same objects as long as the
  // screen lives. The handlers sit in a plain Set, and registering one renders nothing.
  const [{ shell, goBack }] = useState(() => {
    const handlers = new Set<() => boolean>();
    const onBack: SpaceShell['onBack'] = (handler) => {
      handlers.add(handler);
      // The caller gets the way to unregister, in a form that fits as the cleanup of an effect.
      return () => void handlers.delete(handler);
    };
    return {
      shell: { onBack, setMenu },
      // The handler added last is asked first, and the first one to return true ends the search.
      // With A added before B, A is asked only if B returns false. If none takes the step, the
      // result is false and the header's back button leaves the space.
      goBack: () => [...handlers].reverse().some((handler) => handler()),
    };
  });
  useHolder(chatBack, goBack);
  return { shell, bodyItems, goBack };
}
