/**
 * All texts of the app, one table per language. Both tables have the same keys, each defined in
 * only one module. They are Maps so that a key such as "constructor" finds nothing.
 */

import { enLedger } from './catalogs/enLedger';
import { enMobile } from './catalogs/enMobile';
import { enShared } from './catalogs/enShared';
import { enWebChat } from './catalogs/enWebChat';
import { enWebMisc } from './catalogs/enWebMisc';
import { enWebOnboard } from './catalogs/enWebOnboard';
import { idLedger } from './catalogs/idLedger';
import { idMobile } from './catalogs/idMobile';
import { idShared } from './catalogs/idShared';
import { idWebChat } from './catalogs/idWebChat';
import { idWebMisc } from './catalogs/idWebMisc';
import { idWebOnboard } from './catalogs/idWebOnboard';
import type { LocaleCode } from './locale';

export type Catalog = ReadonlyMap<string, string>;

function assemble(modules: readonly Record<string, string>[]): Catalog {
  return new Map(modules.flatMap((module) => Object.entries(module)));
}

export const catalogs: Readonly<Record<LocaleCode, Catalog>> = {
  id: assemble([idShared, idWebChat, idWebOnboard, idWebMisc, idMobile, idLedger]),
  en: assemble([enShared, enWebChat, enWebOnboard, enWebMisc, enMobile, enLedger]),
};
