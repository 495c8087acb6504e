/** A base address without trailing slashes, so that a path can be appended to it. */
export const withoutEndSlash = (address: string) => address.replace(/\/+$/, '');
