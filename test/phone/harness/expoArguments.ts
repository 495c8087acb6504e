/**
 * What arrives in an Expo module's native code: texts end at their first U+0000, and bytes must be
 * a plain typed array, not a subclass such as `Buffer`.
 */
import { SharedObject } from './standIn';

type Class = new (...values: unknown[]) => object;

const TYPED_ARRAY = /^(Uint8Clamped|Big(Int|Uint)64|(Int|Uint)(8|16|32)|Float(32|64))Array$/;

/** By name, because the app's context has an `Object` of its own. */
const isRecord = (value: unknown): value is object =>
  (value as object | null | undefined)?.constructor?.name === 'Object';

export function toNative(value: unknown): unknown {
  if (typeof value === 'string') return value.split('\0', 1)[0];
  if (Array.isArray(value)) return value.map(toNative);
  if (ArrayBuffer.isView(value) && !TYPED_ARRAY.test(value.constructor.name)) {
    throw new Error(`An Expo module can't take a ${value.constructor.name}`);
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, toNative(one)]));
}

function methodsOf(prototype: object): string[] {
  if (prototype === SharedObject.prototype || prototype === Object.prototype) return [];
  const own = Object.entries(Object.getOwnPropertyDescriptors(prototype))
    .filter(([name, { value }]) => name !== 'constructor' && typeof value === 'function')
    .map(([name]) => name);
  return [...own, ...methodsOf(Object.getPrototypeOf(prototype))];
}

/** The class as the app gets it: the constructor and the methods convert their arguments. */
function exposedClass(base: Class): Class {
  const exposed = class extends base {
    constructor(...values: unknown[]) {
      super(...values.map(toNative));
    }
  };
  for (const name of methodsOf(base.prototype)) {
    Reflect.set(exposed.prototype, name, function call(this: object, ...values: unknown[]) {
      return Reflect.get(base.prototype, name).apply(this, values.map(toNative));
    });
  }
  return exposed;
}

const isClass = (value: unknown): value is Class =>
  typeof value === 'function' && /^class\b/.test(String(value));

/** The members of a module, with its classes as the app gets them. */
export const withExposedClasses = (members: object): object =>
  Object.fromEntries(
    Object.entries(members).map(([name, one]) => [name, isClass(one) ? exposedClass(one) : one]),
  );
