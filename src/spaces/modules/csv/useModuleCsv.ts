/**
 * Runs one CSV export at a time. It reads the module again first, so that a file never holds data
 * that the user hasn't seen or may no longer see.
 */
import { useEffect } from 'react';
import { t } from '#/i18n/t';
import type { SpaceModule, SpaceModulesApi } from '#/net/types';
import { shareCsv } from '#/spaces/kit/shareCsv';
import { moduleError } from '#/spaces/modules/moduleError';
import { useAction } from '#/ui/state/useAction';

export interface ModuleCsvExport {
  busy: boolean;
  error?: string;
  save(): void;
}

export interface ModuleCsvOptions {
  module: SpaceModule;
  readModule: SpaceModulesApi['get'];
  /** Undefined when the fresh module doesn't match what is on screen. */
  build(fresh: SpaceModule): string | undefined;
  fileName: string;
  /** A new value cancels a running export, as a new `module` does. */
  extra?: unknown;
}

export function useModuleCsv(options: ModuleCsvOptions): ModuleCsvExport {
  const { module, readModule, build, fileName, extra } = options;
  const { busy, error, run, reset, setError } = useAction();
  // biome-ignore lint/correctness/useExhaustiveDependencies: these make an export out of date.
  useEffect(() => reset, [reset, module, readModule, extra]);

  async function exportFile(signal: AbortSignal): Promise<boolean> {
    const fresh = await readModule(module.id, signal);
    const csv = signal.aborted ? undefined : build(fresh);
    if (csv) await shareCsv(csv, fileName);
    return !!csv;
  }

  const save = () =>
    void run(exportFile, {
      onDone: (isShared) => isShared || setError(t('shared.modules.csvChanged')),
      errorText: (failure) => moduleError(failure, 'shared.modules.csvFailed'),
    });
  return { busy, error, save };
}
