/** A file name from a form's title, in letters that every file system and app accepts. */

const SLUG_LENGTH = 40;

export function fileSlug(title: string): string {
  const plain = title
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
  const slug = plain.replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');
  return slug.slice(0, SLUG_LENGTH) || 'formulir';
}
