/**
 * The sentence for a system message. Its body is a short code with data after a colon, and unknown
 * codes get a generic sentence.
 */
import type { UserId } from '#/base/ids';
import { parseList } from '#/base/json';
import { isolate } from '#/i18n/isolate';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { retentionShort } from '#/model/chats/retention';
import { PEOPLE, personName } from '#/model/people/people';
import type { Conversation, ServerMessage } from '#/model/records';

/**
 * One entry of the JSON list in a notice's data. The shape is certain only after `isListed` has
 * checked it.
 */
interface Listed {
  id: UserId;
  name: string;
}

interface NoticeContext {
  meId: UserId;
  who: string;
  isChannel: boolean;
  isGroup: boolean;
}

const TITLE = 'title:';

export function systemNotice(message: ServerMessage, meId: UserId, chat?: Conversation): string {
  // An untitled channel yields an empty string, so its notices name the sender and use the general
  // wording instead of the channel's.
  const channelTitle = chat?.kind === 'channel' ? chat.title : '';
  const context: NoticeContext = {
    meId,
    who: channelTitle || senderName(message.senderId, meId),
    isChannel: channelTitle !== '',
    isGroup: chat?.kind === 'group',
  };
  return (
    plainNotice(message.body, context) ??
    noticeWithData(message.body, context) ??
    t('shared.system.other')
  );
}

const senderName = (id: UserId, meId: UserId) =>
  id === meId ? t('shared.who.you') : (PEOPLE.get(id)?.name ?? t('shared.who.peer'));

/**
 * Handles codes that need no parsing beyond the title. An unmatched body leaves the switch as
 * undefined, which lets `systemNotice` go on to `noticeWithData`.
 */
function plainNotice(body: string, { who, isChannel, isGroup }: NoticeContext) {
  const place = isChannel ? 'shared.channel' : 'shared.system';
  // Tested as a prefix, so a title may itself contain colons: `title:a: b` gives the title `a: b`.
  if (body.startsWith(TITLE)) {
    return t(`${place}.titleSet`, { who, title: body.slice(TITLE.length) });
  }
  switch (body) {
    case 'photo:set':
      return t(`${place}.photoSet`, { who });
    case 'photo:removed':
      return t(`${place}.photoRemoved`, { who });
    case 'about':
      return t(`${place}.aboutSet`, { who });
    case 'cleared':
      return t('shared.system.cleared', { who });
    case 'e2ee:on':
      return t(isGroup ? 'shared.system.e2eeOnGroup' : 'shared.system.e2eeOn', { who });
  }
}

/**
 * Splits at the first colon only, so `history_shared:12:[...]` keeps `12:[...]` as its data. An
 * unknown code or an unusable list of people gives undefined, and the caller then shows the
 * generic sentence.
 */
function noticeWithData(body: string, { who, meId }: NoticeContext) {
  const colon = body.indexOf(':');
  if (colon < 0) return undefined;
  const data = body.slice(colon + 1);
  const people = (me: TextKey) => readNames(data, meId, me);
  switch (body.slice(0, colon)) {
    case 'retention': {
      const seconds = Number(data);
      // `Number('')` is 0 and text such as `abc` gives NaN. The negated test catches both, while
      // `seconds <= 0` would let NaN through.
      if (!(seconds > 0)) return t('shared.system.retentionOff', { who });
      return t('shared.system.retentionSet', { who, period: retentionShort(seconds) });
    }
    case 'protect':
      return t(`shared.system.protect${data === 'on' ? 'On' : 'Off'}`, { who });
    case 'history_share':
      return t(`shared.system.historyShare${data === 'on' ? 'On' : 'Off'}`, { who });
    case 'history_shared':
      return historyShared(data, who, meId);
    case 'added':
      return named('shared.system.membersAdded', people('shared.who.youObject'), who);
    case 'removed':
      return named('shared.system.membersRemoved', people('shared.who.youObject'), who);
    case 'left':
      return named('shared.system.memberLeft', people('shared.who.you'), who);
  }
}

const named = (key: TextKey, names: string[] | undefined, who: string) =>
  names && t(key, { who, names: joinNames(names) });

/**
 * Data such as `12:[...]` has the count before its colon and the list after it. Without a colon
 * the index is -1, so the whole text is read as the list and the count becomes 0.
 */
function historyShared(data: string, who: string, meId: UserId) {
  const colon = data.indexOf(':');
  const names = readNames(data.slice(colon + 1), meId, 'shared.who.youObject');
  const count = Number(data.slice(0, Math.max(0, colon)));
  // Index 0 exists because `readNames` returns undefined rather than an empty list.
  return names && t('shared.system.historyShared', { who, n: count || 0, name: names[0]! });
}

/** Returns no names unless every entry is a valid person. */
function readNames(json: string, meId: UserId, meKey: TextKey): string[] | undefined {
  const list = parseList(json);
  if (list.length === 0 || !list.every(isListed)) return undefined;
  return list.map(({ id, name }) => {
    if (id === meId) return t(meKey);
    // The name known now wins over the one stored in the notice, so old notices follow a rename.
    return PEOPLE.get(id)?.name ?? personName(name);
  });
}

function isListed(entry: unknown): entry is Listed {
  const person = entry as Partial<Listed> | null;
  return typeof person?.id === 'string' && typeof person.name === 'string';
}

/**
 * Up to three names are written out. Of five, the first three are listed and `n` is 2.
 */
function joinNames(names: string[]): string {
  const isolated = names.map(isolate);
  const [a = '', b = '', last = ''] = isolated;
  if (names.length === 1) return a;
  if (names.length === 2) return t('shared.system.namesTwo', { a, b });
  if (names.length === 3) return t('shared.system.namesThree', { list: `${a}, ${b}`, last });
  const list = isolated.slice(0, 3).join(', ');
  return t('shared.system.namesMore', { list, n: names.length - 3 });
}
