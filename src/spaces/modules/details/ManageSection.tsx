/** The life cycle of a module: upgrading, pausing, detaching, and deleting its entries. */
import { patch } from '#/base/store';
import { useT } from '#/i18n/t';
import type { ModuleState, SpaceModule } from '#/net/types';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import { AppText } from '#/ui/controls/AppText';
import { Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Section } from '#/ui/layout/Section';
import type { SectionProps } from './detailsState';

/**
 * Lets an owner apply an offered upgrade, pause or resume the module, detach it, and delete the
 * entries of a detached one. Each action runs inside change() and is disabled while busy.
 * Detaching comes before purging: the purge button replaces the detach button only once the
 * module's state is 'detached'. UpgradeOffer handles the upgrade part when the module carries an
 * offer.
 */
export function ManageSection(props: SectionProps) {
  const { module, api, busy, change, state } = props;
  const { id, available, upgrade } = module;
  const t = useT();
  // Any state other than 'active' leads to the resume button, so a detached module that is still
  // available can go back to 'active' as well as be purged.
  const isActive = module.state === 'active';
  const isDetached = module.state === 'detached';
  const offer = upgrade ? t('shared.modules.upgradeAvailable', { version: upgrade.version }) : '';

  async function moveTo(next: ModuleState) {
    // The server must accept the new state before the keys are dropped; if the call throws, they
    // stay on screen. Clearing them after detaching also stops them from holding the integrations
    // section open in ModuleDetails.
    await api.state(id, next);
    if (next === 'detached') patch(state, { webhookKey: undefined, syncKey: undefined });
  }

  // The section starts open when there is something to act on: an upgrade, or a detached module.
  // The offer also serves as the section's summary.
  return (
    <Section
      title={t('mob.modules.section.manage')}
      summary={offer || undefined}
      icon="gear"
      defaultOpen={!!upgrade || isDetached}
    >
      {upgrade && (
        <Card nested>
          <Heading size="small">{offer}</Heading>
          <UpgradeOffer {...props} upgrade={upgrade} />
        </Card>
      )}
      {available && (
        <ConfirmButton
          icon={isActive ? 'pause' : 'play'}
          label={t(isActive ? 'shared.modules.pause' : 'shared.modules.resume')}
          disabled={busy}
          onPress={() => change(() => moveTo(isActive ? 'paused' : 'active'))}
        />
      )}
      {isDetached ? (
        <ConfirmButton
          destructive
          variant="danger"
          icon="trash"
          label={t('shared.modules.purge')}
          question={t('shared.modules.purgeConfirm')}
          disabled={busy}
          onPress={() => change(() => api.purge(id))}
        />
      ) : (
        <ConfirmButton
          destructive
          variant="danger-ghost"
          label={t('shared.modules.detach')}
          question={t('shared.modules.detachConfirm')}
          disabled={busy}
          onPress={() => change(() => moveTo('detached'))}
        />
      )}
    </Section>
  );
}

function UpgradeOffer(props: SectionProps & { upgrade: NonNullable<SpaceModule['upgrade']> }) {
  const { module, upgrade, api, busy, change } = props;
  const t = useT();
  // An incompatible upgrade ends here with a message, so it never gets a button to apply it.
  if (!upgrade.compatible) return <Muted>{t('shared.modules.upgradeIncompatible')}</Muted>;
  // A missing list counts as no added fields, which selects the text for an upgrade without new
  // ones.
  const added = upgrade.addedFields ?? [];
  return (
    <>
      <Muted>
        {t(added.length > 0 ? 'shared.modules.upgradeAdds' : 'shared.modules.upgradeNoFields')}
      </Muted>
      {added.map(({ id, label }) => (
        <AppText key={id}>{`• ${label}`}</AppText>
      ))}
      <ConfirmButton
        variant="primary"
        label={t('shared.modules.upgradeApply')}
        question={t('shared.modules.upgradeConfirm')}
        disabled={busy}
        onPress={() => change(() => api.upgrade(module.id, upgrade.catalogId))}
      />
    </>
  );
}
