/** One record per owner, made on first use and held no longer than the owner. */
export function perOwner<T>(make: () => T): (owner: object) => T {
  const records = new WeakMap<object, T>();
  return (owner) => {
    const known = records.get(owner);
    if (known !== undefined) return known;
    const made = make();
    records.set(owner, made);
    return made;
  };
}
