/** The pages of the product's web site, and the sentence of the sign-in screen that links to two. */
import { DEFAULT_API_URL } from '#/base/serverList';

export interface LegalLinks {
  terms: string;
  privacy: string;
  licenses: string;
  help: string;
}

export const CHANGELOG_URL = `${DEFAULT_API_URL}/changelog.html`;

/**
 * Only 'id' gets the plain ending. Any other code, known or not, falls to the second: 'fr' gives
 * /legal/help-en.html.
 */
export function legalUrls(language: string): LegalLinks {
  const ending = language === 'id' ? '.html' : '-en.html';
  const page = (name: string) => `${DEFAULT_API_URL}/legal/${name}${ending}`;
  return {
    terms: page('terms'),
    privacy: page('privacy'),
    licenses: page('licenses'),
    help: page('help'),
  };
}

export type ConsentPart = { text: string } | { link: 'terms' | 'privacy' };

/**
 * The capturing group keeps the placeholders in the split. "{terms} and {privacy}." yields an
 * empty piece before "{terms}", which the filter drops. A translation may put the links in either
 * order.
 */
export function consentParts(sentence: string): ConsentPart[] {
  return sentence
    .split(/(\{terms\}|\{privacy\})/)
    .filter(Boolean)
    .map((piece) => {
      if (piece === '{terms}') return { link: 'terms' };
      if (piece === '{privacy}') return { link: 'privacy' };
      return { text: piece };
    });
}
