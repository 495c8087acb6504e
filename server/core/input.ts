/** Reads the fields of a JSON body. A field of the wrong type causes `invalid_request`. */
import { refuse } from './refusal';

export type Body = Record<string, unknown>;

const wrong = (name: string): never =>
  refuse('invalid_request', { message: `${name} is missing or of the wrong kind` });

export function text(body: Body, name: string, most = 100_000): string {
  const value = body[name];
  return typeof value === 'string' && value.length <= most ? value : wrong(name);
}

export function optionalText(body: Body, name: string, most?: number): string | undefined {
  return body[name] === undefined || body[name] === null ? undefined : text(body, name, most);
}

export function flag(body: Body, name: string): boolean {
  const value = body[name];
  return typeof value === 'boolean' ? value : wrong(name);
}

export function wholeNumber(body: Body, name: string): number {
  const value = body[name];
  return Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : wrong(name);
}

export function list(body: Body, name: string, most: number): unknown[] {
  const value = body[name];
  return Array.isArray(value) && value.length <= most ? value : wrong(name);
}

export function texts(body: Body, name: string, most: number): string[] {
  const value = list(body, name, most);
  return value.every((one) => typeof one === 'string') ? (value as string[]) : wrong(name);
}

export function oneOf<T extends string>(body: Body, name: string, choices: readonly T[]): T {
  const value = body[name] as T;
  return choices.includes(value) ? value : wrong(name);
}

export function record(value: unknown, name: string): Body {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Body)
    : wrong(name);
}

/** A past or future time in ISO format. */
export function time(body: Body, name: string): number {
  const value = Date.parse(text(body, name, 40));
  return Number.isFinite(value) ? value : wrong(name);
}

/** An id that a client made. */
export function newId(value: unknown): string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value) ? value : wrong('id');
}

/** A whole number of the query, with its default and its bounds. */
export function queryNumber(query: URLSearchParams, name: string, other: number, most: number) {
  const value = query.get(name) === null ? other : Number(query.get(name));
  return Number.isSafeInteger(value) && value >= 0 ? Math.min(value, most) : wrong(name);
}

/** Trims and collapses white space, as is done for all titles and names. */
export const collapseSpaces = (value: string) => value.replace(/\s+/g, ' ').trim();

export const codePoints = (value: string) => [...value].length;
