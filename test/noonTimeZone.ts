/** A time zone in which it is about noon, so that no journey sees "today" change. */
export function noonTimeZone(): string {
  const hoursBehind = new Date().getUTCHours() - 12;
  // In these names, a plus means behind UTC.
  return `Etc/GMT${hoursBehind < 0 ? '' : '+'}${hoursBehind}`;
}
