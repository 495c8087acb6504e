/**
 * Message bubbles in all their states, for looking at while one changes them. Opened in development
 * only; its texts are for developers and stay untranslated.
 */
import { useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Bubble } from '#/chat/bubble/Bubble';
import type { RowSummary } from '#/chat/types';
import { toMessage } from '#/model/messages/messageRow';
import { messageRows } from '#/model/messages/messageRows';
import { registerPeople } from '#/model/people/people';
import type { KeptMessage, MessageRow } from '#/model/records';
import { toast } from '#/ui/overlays/toast';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

const ME = 'u-me';
const RANI = 'u-rani';
const BUDI = 'u-budi';
/**
 * `memberIds` names the others only; `ME` is left out and appears through `selfName`.
 */
const CHAT: RowSummary = {
  type: 'group',
  name: 'Weekend walks',
  selfName: 'Sam Hart',
  memberIds: [RANI, BUDI],
  locked: false,
  canProfile: true,
};

/**
 * The Mill row has an empty last cell, and other cells hold bold text and a link.
 */
const TABLE = `| Stop | Time | Notes |
| --- | --- | --- |
| Station | 08:10 | **Platform 4** |
| Bakery | 08:40 | Coffee, https://bakery.example |
| Ridge | 11:00 | Wind, bring a jacket |
| Lake | 12:30 | Lunch |
| Mill | 14:00 | |
| Station | 16:20 | Train at 16:31 |`;

const CODE = `Try this:
\`\`\`ts
const total = rows.reduce((sum, row) => sum + row.amount, 0);
console.log(total);
\`\`\``;

const LINES = Array.from({ length: 24 }, (_, index) => `Line ${index + 1} of a long message`);
const LONG_CODE = `\`\`\`py\n${LINES.map((line) => `print("${line}")`).join('\n')}\n\`\`\``;
const RICH = `**Bold**, _italic_, ~~struck~~ and \`code\`, @Budi Santoso and a link: https://example.org/a/long/path?with=query&and=more.

> A quote over
> two lines

- First
- Second, which is long enough to go on in the next line of this bubble

3. Third
4. Fourth

- [x] Tickets
- [ ] Snacks`;

/**
 * The fields of a stored message, plus `row` for values that are set on the finished row instead,
 * such as `status`.
 */
type Sample = Partial<KeptMessage> & { row?: Partial<MessageRow> };

/**
 * `more` is spread last, so it can replace the sender and the body too.
 */
const text = (senderId: string, body: string, more?: Sample): Sample => ({
  senderId,
  body,
  ...more,
});
const mine = (body: string, more?: Sample) => text(ME, body, more);

/**
 * The position of a sample is its id, and replies refer to it: `g4` is the fifth entry, about
 * booking the tickets, and `g2` the third, about the weather. Adding or moving samples ahead of
 * these shifts the ids, so add new ones at the end or adjust each `replyTo`. `elsewhere` matches
 * no sample and stands for a quoted message that isn't there. The 🔥 reaction has an empty list of
 * people, and the word of 92 letters offers no space to wrap at.
 */
const SAMPLES: readonly Sample[] = [
  text(RANI, 'Hi'),
  text(RANI, 'Are we still on for Saturday?'),
  text(BUDI, 'Yes! I looked at the weather, and it should stay dry until the late afternoon.'),
  mine('Good', { row: { status: 'read' } }),
  mine('Then I will book the tickets tonight, so that we can sit together on the way back.'),
  mine('On its way', { row: { status: 'sending' } }),
  mine('Delivered in a demo chat', { row: { status: 'delivered' } }),
  mine('This one did not go out', { row: { status: 'failed' } }),
  mine('Their phone could not open this', { unopened: [RANI] }),
  mine('Changed afterwards', { edited: true, row: { status: 'read' } }),
  text(RANI, 'Changed afterwards, and starred', { edited: true }),
  text(BUDI, 'Gone', { deleted: true }),
  mine('Gone', { deleted: true }),
  text(RANI, 'What a view', { reactions: { '❤️': [ME, BUDI], '😂': [BUDI], '🔥': [] } }),
  mine('Thank you all', { reactions: { '👍': [RANI, BUDI] }, row: { status: 'read' } }),
  text(BUDI, 'The 8:10 then.', { replyTo: 'g4' }),
  mine('Perfect', { replyTo: 'g2' }),
  text(RANI, 'I would rather take the later one', { replyTo: 'elsewhere' }),
  text(BUDI, 'The path is closed between the mill and the lake.', { forwarded: true }),
  mine('The path is closed.', { forwarded: true }),
  text(BUDI, '👍'),
  mine('🎉🥳', { row: { status: 'read' } }),
  text(RANI, RICH),
  mine(RICH),
  text(RANI, CODE),
  mine(CODE),
  text(BUDI, LONG_CODE),
  text(RANI, TABLE),
  mine(TABLE),
  text(BUDI, LINES.join('\n')),
  mine(LINES.join('\n')),
  text(RANI, 'مرحبا، هل نلتقي يوم السبت؟'),
  mine('مرحبا، هل نلتقي يوم السبت عند المحطة في الساعة الثامنة صباحا كما اتفقنا؟'),
  text(BUDI, 'The sign says שלום and نعم, nothing else.'),
  text(RANI, `A${'a'.repeat(90)}h`),
  text(RANI, 'sealed', { enc: true }),
  text(BUDI, '', {
    kind: 'image',
    media: { id: 'p1', mime: 'image/jpeg', name: 'ridge.jpg', size: 90_000 },
  }),
];

/**
 * Registers the people first, then turns each sample into a stored message and that into a row,
 * through the app's own `toMessage`.
 */
function sampleRows(): MessageRow[] {
  registerPeople(
    [
      { userId: RANI, name: 'Rani Prameswari' },
      { userId: BUDI, name: 'Budi Santoso' },
    ],
    ME,
  );
  // Samples share this one creation time, so `seq`, counted from 1, is what tells their order.
  const start = Date.now();
  return SAMPLES.map(({ row, ...sample }, index) => {
    // The values above `...sample` are defaults. A sample that brings its own wins, as the last
    // one does with `kind: 'image'`.
    const message: KeptMessage = {
      id: `g${index}`,
      conversationId: 'gallery',
      senderId: ME,
      kind: 'text',
      body: '',
      createdAt: new Date(start).toISOString(),
      seq: index + 1,
      ...sample,
    };
    // `row` comes last so that it overrides what `toMessage` worked out: the sample with `status:
    // 'failed'` shows as failed though nothing was sent. Without a `row`, the spread adds nothing.
    return { ...toMessage(message, ME), ...row };
  });
}

/**
 * Returns a handler, so the toast appears on the press and not while rendering.
 */
const say = (what: string) => () => toast(what);

/**
 * Handlers only show a toast, which tells which part of a bubble was hit. Deleted messages get
 * neither `onReply` nor `onMenu`. A bubble is starred when its text contains the word "starred",
 * so the wording of that sample matters.
 */
export function BubbleGallery({ locked = false }: { locked?: boolean }) {
  const { c } = useTheme();
  // Built once per mount, which also keeps the registering of people from running again on each
  // render.
  const rows = useMemo(() => messageRows(sampleRows()), []);
  // A new object only when `locked` changes, so bubbles get the same `chat` on other renders.
  const chat = useMemo(() => ({ ...CHAT, locked }), [locked]);
  return (
    <View style={[styles.page, { backgroundColor: c['chat-bg'] }]}>
      {rows.map(({ m, first, replied }) => (
        <Bubble
          key={m.id}
          m={m}
          chat={chat}
          first={first}
          replied={replied}
          starred={m.text.includes('starred')}
          onReact={(emoji) => toast(`React ${emoji}`)}
          onReply={m.deleted ? undefined : say('Reply')}
          onMenu={m.deleted ? undefined : (href) => toast(`Menu ${href ?? ''}`)}
          onRetry={say('Send again')}
          onFailed={say('What went wrong')}
          onOpenPart={(block) => toast(`Open block ${block}`)}
          onGrow={(pixels) => toast(`Grew by ${pixels}`)}
          onQuote={say('Go to the quoted message')}
          onProfile={say('Profile')}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  page: {
    width: '100%',
    maxWidth: 1100,
    marginTop: 16,
    paddingVertical: 8,
    borderRadius: radius.xl,
  },
});
