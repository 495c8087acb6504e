import { secureStore } from '#/platform/secureStore';

/**
 * Keeps secrets in memory, because the browser's secure store encrypts on other threads, whose
 * timing would change a run. Returns the undo.
 */
export function keepSecretsInMemory(): () => void {
  const real = { ...secureStore };
  const secrets = new Map<string, string>();
  Object.assign(secureStore, {
    get: async (name) => secrets.get(name) ?? null,
    getSync: (name) => secrets.get(name) ?? null,
    set: async (name, value) => void secrets.set(name, value),
    delete: async (name) => void secrets.delete(name),
  } satisfies typeof secureStore);
  return () => void Object.assign(secureStore, real);
}
