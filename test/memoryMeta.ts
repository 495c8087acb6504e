/** A store's metadata in memory, for tests of what is kept there. `writes` counts the changes. */
export function memoryMeta(entries: Record<string, unknown> = {}) {
  const texts = new Map(
    Object.entries(entries).map(([key, value]) => [
      key,
      typeof value === 'string' ? value : JSON.stringify(value),
    ]),
  );
  return {
    writes: 0,
    /** The next changes fail, as on a full disk. */
    isBroken: false,
    async getMeta(key: string) {
      return texts.get(key) ?? null;
    },
    async setMeta(key: string, value: string | null) {
      if (this.isBroken) throw new Error('disk full');
      this.writes += 1;
      if (value === null) texts.delete(key);
      else texts.set(key, value);
    },
    json: (key: string) => JSON.parse(texts.get(key) ?? 'null'),
  };
}
