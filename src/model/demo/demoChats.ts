/**
 * What the app shows when it is tried without a server. Times and labels are ready-made texts, and
 * no chat is `live`, so every rule that needs the server leaves these chats alone.
 */
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, MessageKind, MessageRow } from '#/model/records';

/**
 * What a chat has to supply itself. `chat` has no default for these three members, so the type
 * demands them; any other member of the row may be added to replace a default.
 */
type Look = Partial<ChatRow> & Pick<ChatRow, 'activity' | 'listTime' | 'messages'>;

/**
 * Must match the text that `demoDay` compares with, letter for letter. Any other spelling would
 * pass through untranslated.
 */
const TODAY = 'Hari ini';
/**
 * Serves as the channel's id and as the sender of its posts, so the two have to stay equal.
 */
const CHANNEL = 'kabar';

/**
 * Builds a row from defaults that suit a quiet chat: nothing unread and no members listed. `look`
 * is spread last, so its members win, as when `unread: 12` replaces the 0. That also holds for a
 * member given explicitly as undefined, which would wipe out its default.
 */
function chat(id: string, name: string, type: ChatRow['type'], hue: number, look: Look): ChatRow {
  return {
    id,
    name,
    type,
    hue,
    unread: 0,
    rev: 0,
    retention: null,
    effRetention: 0,
    ownRetention: 0,
    deviceOnly: false,
    storageOverride: null,
    memberIds: [],
    loadedSeq: 0,
    ...look,
  };
}

/**
 * Builds a private chat whose id is also the id of the other person, which is how the name, the
 * hue and the only member are found. It runs while this module loads, so `PEOPLE` must already
 * hold the person by then.
 */
function direct(id: string, look: Look): ChatRow {
  // For an unknown person the chat is titled with the bare id and gets hue 0.
  const { name = id, hue = 0 } = PEOPLE.get(id) ?? {};
  return chat(id, name, 'private', hue, { memberIds: [id], ...look });
}

/**
 * Builds one message, with `number` turned into its id: 6 becomes 'm6', the form that `replyTo`
 * and `pinnedMessageId` use. The numbers run on through all chats, from 1 to 35, so an id is
 * unique in the whole demo. Renumbering a message means changing the references to it as well.
 */
function message(
  number: number,
  from: string,
  time: string,
  text: string,
  more: Partial<MessageRow> = {},
): MessageRow {
  const kind: MessageKind = 'text';
  // The defaults describe a text sent today. `more` comes last, so `kind: 'image'` makes a picture
  // of it and `day: 'Kemarin'` moves it to yesterday.
  return { id: `m${number}`, from, kind, text, time, day: TODAY, ...more };
}

/**
 * Given to the user's own messages, those from 'me'. `as const` keeps the type at the literal
 * 'read' instead of widening it to string.
 */
const read = { status: 'read' } as const;

/**
 * The chats stand in order of falling `activity`, a plain rank from 100 to 10, and the messages in
 * a chat run from oldest to newest. Counts are written by hand, not derived: one group has 142
 * unread but a single message. `members` has to be bare digits, because the labels convert it with
 * `Number`, and `lastSeen` needs a comma and a space between day and time, where it is split.
 */
export const initialChats: readonly ChatRow[] = [
  direct('sari', {
    activity: 100,
    listTime: '10:42',
    username: '@sariwulan',
    bio: 'Ilustrator. Teh dulu, baru bicara.',
    online: true,
    pinned: true,
    messages: [
      message(1, 'sari', '09:02', 'Pagi! Sudah lihat sketsa yang kemarin?'),
      message(2, 'me', '09:05', 'Sudah, suka sekali warnanya', read),
      message(3, 'sari', '09:06', 'Ini versi barunya', { kind: 'image', scene: 1 }),
      message(4, 'me', '09:08', 'Lebih hangat ya. Bagian kanan agak gelap?', {
        ...read,
        reactions: { '\u{1f44d}': ['sari'] },
      }),
      message(5, 'sari', '09:11', '', { kind: 'audio', duration: '0:18' }),
      message(6, 'sari', '09:12', 'Jadi, pilih kertas yang halus atau yang kasar?'),
      message(7, 'me', '09:15', 'Yang kasar', { ...read, replyTo: 'm6' }),
      message(8, 'sari', '09:16', 'Sip, aku pesan siang ini'),
      message(9, 'sari', '09:40', '', {
        kind: 'file',
        fileName: 'penawaran-cetak.pdf',
        fileSize: '4,2 MB',
      }),
      message(10, 'me', '09:52', 'Harganya masuk akal', read),
      message(11, 'me', '09:53', '', { ...read, kind: 'audio', duration: '0:07' }),
      message(12, 'sari', '10:05', 'Mesin cetaknya sudah jalan', {
        kind: 'video',
        duration: '0:24',
        scene: 2,
      }),
      message(13, 'me', '10:11', 'Wah, cepat!', {
        ...read,
        reactions: { '\u2764\ufe0f': ['sari', 'me'] },
      }),
      message(14, 'sari', '10:30', 'Jam 4 di toko, ya', { edited: true }),
      message(15, 'sari', '10:31', 'Parkirnya di belakang', { forwardedFrom: 'Toko Cetak Melati' }),
      message(16, 'me', '10:42', 'Oke, sampai nanti', { status: 'delivered' }),
    ],
  }),
  chat('jalan', 'Jalan Pagi Minggu', 'group', 140, {
    activity: 99,
    listTime: '10:20',
    unread: 12,
    bio: 'Kumpul pukul 6 di gerbang taman.',
    members: '7',
    memberIds: ['bagas', 'dewi', 'yuki', 'tono', 'rizal', 'putu'],
    admins: ['me', 'dewi'],
    pinned: true,
    typing: 'Dewi',
    pinnedMessageId: 'm17',
    messages: [
      message(17, 'dewi', '08:00', 'Minggu ini rute danau, 5 km'),
      message(18, 'bagas', '08:14', 'Ikut!', { reactions: { '\u{1f389}': ['dewi', 'me'] } }),
      message(19, 'yuki', '08:30', '\u79c1\u3082\u884c\u304d\u307e\u3059'),
      message(20, 'me', '09:01', 'Aku bawa kopi', read),
      message(21, 'rizal', '09:47', 'Danau pagi tadi', { kind: 'image', scene: 4 }),
      message(22, 'putu', '10:20', 'Jangan lupa topi'),
    ],
  }),
  direct('bagas', {
    activity: 90,
    listTime: '09:58',
    unread: 3,
    username: '@bagaspratama',
    bio: 'Sepeda, kopi, kode.',
    online: true,
    messages: [
      message(23, 'bagas', '09:55', 'Ban depanmu sudah diganti?'),
      message(24, 'bagas', '09:56', 'Aku punya satu yang masih baru'),
      message(25, 'bagas', '09:58', 'Ambil saja di rumah'),
    ],
  }),
  chat(CHANNEL, 'Kabar Quelmor', 'channel', 225, {
    activity: 80,
    listTime: '08:00',
    unread: 1,
    username: '@kabarquelmor',
    bio: 'Berita dan versi baru.',
    members: '12400',
    muted: true,
    messages: [
      message(26, CHANNEL, '08:00', 'Stiker kini ada di semua percakapan', { day: 'Kemarin' }),
      message(27, CHANNEL, '08:00', 'Catatan suara bisa diputar dua kali lebih cepat'),
    ],
  }),
  direct('yuki', {
    activity: 70,
    listTime: 'Kemarin',
    username: '@yukitkhs',
    lastSeen: 'Kemarin, 21:10',
    messages: [
      message(28, 'yuki', '20:48', '\u5199\u771f\u3092\u3042\u308a\u304c\u3068\u3046', {
        day: 'Kemarin',
      }),
      message(29, 'me', '21:02', 'Sama-sama!', { ...read, day: 'Kemarin' }),
    ],
  }),
  direct('clara', {
    activity: 60,
    listTime: 'Kemarin',
    username: '@clarasimanjuntak',
    lastSeen: 'Kemarin, 18:05',
    messages: [
      message(30, 'clara', '17:31', '', {
        kind: 'file',
        fileName: 'rekap-anggaran-kegiatan-warga-triwulan-ketiga-versi-akhir-sekali.xlsx',
        fileSize: '318 KB',
        day: 'Kemarin',
      }),
    ],
  }),
  chat('arisan', 'Arisan RT 05', 'group', 20, {
    activity: 50,
    listTime: 'Kemarin',
    unread: 142,
    muted: true,
    members: '24',
    memberIds: ['ibu', 'tono', 'clara', 'putu'],
    admins: ['tono'],
    messages: [message(31, 'tono', '16:12', 'Bulan ini di rumah Bu Clara', { day: 'Kemarin' })],
  }),
  direct('ibu', {
    activity: 40,
    listTime: 'Min',
    lastSeen: 'Min, 19:30',
    messages: [message(32, 'ibu', '19:20', 'Jangan lupa makan, ya', { day: 'Min' })],
  }),
  direct('dewi', {
    activity: 30,
    listTime: 'Min',
    online: true,
    messages: [message(33, 'me', '11:05', 'Fotonya bagus semua', { ...read, day: 'Min' })],
  }),
  direct('minjun', {
    activity: 20,
    listTime: 'Sab',
    lastSeen: 'Sab, 14:12',
    messages: [
      message(34, 'minjun', '14:37', '\ub2e4\uc74c \uc8fc\uc5d0 \ub9cc\ub098\uc694', {
        day: 'Sab',
      }),
    ],
  }),
  direct('rizal', {
    activity: 10,
    listTime: 'Sen',
    lastSeen: 'Sen, 17:45',
    messages: [message(35, 'rizal', '07:50', 'Tendanya sudah kucuci', { day: 'Sen' })],
  }),
];

/**
 * One past call. `chatId` refers to a chat in `initialChats`, which may be a group as well as a
 * person.
 */
export interface DemoCall {
  id: string;
  chatId: string;
  /**
   * A missed call has 'missed' in place of a direction.
   */
  dir: 'in' | 'out' | 'missed';
  mode: 'video' | 'voice';
  /**
   * A ready-made label, written like the `day` of a message.
   */
  day: string;
  time: string;
  /** Missing on a missed call. */
  seconds?: number;
}

/**
 * Newest first, with Sunday ('Min') ahead of Saturday ('Sab'). The lengths fall on both sides of
 * an hour: 724 seconds are 12:04, and 3760 are 1:02:40.
 */
export const callHistory: readonly DemoCall[] = [
  {
    id: 'c1',
    chatId: 'sari',
    dir: 'in',
    mode: 'video',
    day: 'Hari ini',
    time: '08:30',
    seconds: 724,
  },
  { id: 'c2', chatId: 'bagas', dir: 'missed', mode: 'voice', day: 'Hari ini', time: '07:15' },
  {
    id: 'c3',
    chatId: 'jalan',
    dir: 'out',
    mode: 'video',
    day: 'Kemarin',
    time: '20:00',
    seconds: 3760,
  },
  {
    id: 'c4',
    chatId: 'ibu',
    dir: 'in',
    mode: 'voice',
    day: 'Kemarin',
    time: '18:45',
    seconds: 1511,
  },
  { id: 'c5', chatId: 'yuki', dir: 'missed', mode: 'video', day: 'Min', time: '13:20' },
  {
    id: 'c6',
    chatId: 'dewi',
    dir: 'out',
    mode: 'voice',
    day: 'Sab',
    time: '09:05',
    seconds: 232,
  },
];
