/** The size limits of office files. Screens can import them without loading a reader. */
const MIB = 1024 * 1024;

/** The largest file that is opened. */
export const MAX_OFFICE_BYTES = 8 * MIB;
/** Of a longer part, only this many bytes are read. */
export const MAX_OFFICE_PART = 6 * MIB;
/** What one call of a reader may inflate over all parts. */
export const MAX_OFFICE_INFLATED = 64 * MIB;
export const MAX_CELL_TEXT = 2000;
