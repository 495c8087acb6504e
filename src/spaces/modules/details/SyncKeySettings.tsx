/** The key with which a point-of-sale system sends the summaries of one outlet. */
import { patch, useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import type { BusinessReport } from '#/net/types';
import { OneTimeKey } from '#/spaces/modules/controls/copyable';
import { KeyButtons, SYNC_KEY_TEXTS } from '#/spaces/modules/webhooks/KeyButtons';
import { Heading } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';
import type { SectionProps } from './detailsState';

/**
 * Lets an owner create and revoke the key for one outlet's summaries. An outlet id typed here must
 * have 1 to 64 characters, starting with a letter or digit and going on with letters, digits,
 * underscores or hyphens: 'shop-1' passes, '-shop' does not. The typed id and the new key live in
 * the shared details state, and both requests run inside change().
 */
const validBusinessOutlet = (text: string) => /^[A-Za-z0-9][\w-]{0,63}$/.test(text);

export function SyncKeySettings(props: SectionProps & { report: BusinessReport }) {
  const { module, report, api, busy, change, state } = props;
  const t = useT();
  const { outlet, syncKey } = useStore(state);
  // An outlet already stored in the report wins, and the input is then hidden. Typed text is
  // trimmed before it is checked and sent.
  const outletId = report.outletId || outlet.trim();
  const showKey = (key?: string) => patch(state, { syncKey: key });
  // The key is shown only once the call has returned it; after a failure, the state keeps what it
  // had.
  const create = async () => showKey((await api.businessKey(module.id, outletId)).key);
  async function revoke() {
    await api.revokeBusinessKey(module.id);
    // Comes after the request, so a failed revocation does not hide a key that may still work.
    showKey(undefined);
  }
  // A connected report may get a new key without the outlet check, which matters only for the
  // first one.
  return (
    <Stack>
      <Heading size="small">{t('shared.modules.businessKey')}</Heading>
      {!report.outletId && (
        <Field
          label={t('shared.modules.businessOutlet')}
          hint={t('shared.modules.businessOutletHelp')}
          value={outlet}
          maxLength={64}
          autoCapitalize="none"
          autoCorrect={false}
          onChangeText={(outlet) => patch(state, { outlet })}
        />
      )}
      <KeyButtons
        texts={SYNC_KEY_TEXTS}
        connected={report.connected}
        busy={busy}
        canCreate={report.connected || validBusinessOutlet(outletId)}
        onCreate={() => change(create)}
        onRevoke={() => change(revoke)}
      />
      {!!syncKey && (
        <OneTimeKey
          label={t('shared.modules.businessKey')}
          value={syncKey}
          note={t('shared.modules.businessKeyOnce')}
          onHide={() => showKey(undefined)}
        />
      )}
    </Stack>
  );
}
