/**
 * The servers that this device knows, and what the user does with them. Leaving the server in use
 * restarts the app, so the user is asked first and told what would be lost.
 */
import { useState } from 'react';
import { BUILT_IN, readServers, SCOPE, SERVER, SERVER_NAME } from '#/base/serverList';
import { uploadProgress } from '#/engine/sending/uploadProgress';
import { t } from '#/i18n/t';
import { drafts } from '#/model/chats/drafts';
import { leaveWarning } from '#/net/servers/leaveWarning';
import { type ServerErrorCode, serverErrorText, serverHost } from '#/net/servers/serverAddress';
import { removePhoneServer, switchPhoneServer } from '#/net/servers/serverSwitch';
import { confirmAsk } from '#/ui/overlays/dialogs';

export interface ServerRow {
  id: string;
  name: string;
  /** Missing for the built-in server. */
  host?: string;
}

export interface Servers {
  rows: ServerRow[];
  /** The row that is being switched to or removed. */
  busyId?: string;
  error?: string;
  /** Reads the list again and clears the error. */
  refresh(): void;
  use(row: ServerRow): Promise<void>;
  remove(row: ServerRow): Promise<void>;
}

const builtInName = () => SERVER_NAME || t('shared.server.builtIn');

export const activeServerName = (): string => SERVER?.name ?? builtInName();

const readRows = (): ServerRow[] => [
  { id: BUILT_IN, name: builtInName() },
  ...readServers().servers.map(({ id, name, url }) => ({ id, name, host: serverHost(url) })),
];

const paragraphs = (...texts: string[]) => texts.filter(Boolean).join('\n\n');

const losses = (isRemoving: boolean) => leaveWarning(drafts.any(), uploadProgress.busy, isRemoving);

function askSwitch({ name }: ServerRow): Promise<boolean> {
  const body = t('shared.server.switchBody', { current: activeServerName() });
  const title = t('shared.server.switchTitle', { name });
  return confirmAsk(title, paragraphs(body, losses(false)), t('shared.server.switchOk'));
}

function askRemove({ id, name }: ServerRow): Promise<boolean> {
  const inUse = id === SCOPE ? [t('shared.server.removeActive'), losses(true)] : [];
  return confirmAsk(
    t('shared.server.removeTitle', { name }),
    paragraphs(t('shared.server.removeBody'), ...inUse),
    t('shared.server.removeOk'),
    { destructive: true },
  );
}

export function useServers(): Servers {
  const [rows, setRows] = useState(readRows);
  const [busyId, setBusyId] = useState<string>();
  const [error, setError] = useState<string>();

  async function run(id: string, work: (id: string) => Promise<ServerErrorCode | undefined>) {
    setBusyId(id);
    setError(undefined);
    // Only writing the list of servers can throw.
    const code = await work(id).catch((): ServerErrorCode => 'save');
    setBusyId(undefined);
    setRows(readRows());
    if (code) setError(serverErrorText(code));
  }

  return {
    rows,
    busyId,
    error,
    refresh() {
      setError(undefined);
      setRows(readRows());
    },
    async use(row) {
      if (busyId !== undefined || row.id === SCOPE) return;
      if (await askSwitch(row)) await run(row.id, switchPhoneServer);
    },
    async remove(row) {
      if (busyId !== undefined) return;
      if (await askRemove(row)) await run(row.id, removePhoneServer);
    },
  };
}
