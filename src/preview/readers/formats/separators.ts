/** The marks inside the numbers of sheets and charts, by the app's language. */
export interface Separators {
  decimal: string;
  group: string;
}

export const separatorsOf = (locale: string): Separators =>
  locale === 'id' ? { decimal: ',', group: '.' } : { decimal: '.', group: ',' };
