/** The demo accounts of a fresh development server, and the hint that it prints at start. */
export const welcomePeople = [
  {
    name: 'Ayu Lestari',
    username: 'ayu_lestari',
    bio: 'Kopi, sepeda, dan Bandung.',
    phone: '+628110000001',
    auto: true,
  },
  {
    name: 'Daniel Carter',
    username: 'daniel_carter',
    bio: 'Always up for a chat.',
    phone: '+442070000002',
    auto: true,
  },
  { name: 'Budi Santoso', username: 'budi_santoso', phone: '+628110000003', auto: true },
  { name: 'Grace Miller', username: 'grace_miller', email: 'grace@example.com', auto: true },
];

export const signInHint = `
  Sign in with any phone number (+62 811 2345 678) or e-mail address, code 123456.
  Write to @ayu_lestari or @daniel_carter: they answer.
  The local server keeps everything in memory: it forgets all accounts and messages when it stops.
`;
