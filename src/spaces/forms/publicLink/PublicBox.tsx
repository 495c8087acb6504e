/** Makes, shares, closes and takes back a form's public link, and shows the answers given there. */
import { StyleSheet } from 'react-native';
import { API_URL } from '#/base/serverList';
import { storedText, t, useT } from '#/i18n/t';
import type { PublicForm } from '#/net/records';
import { publicFormLink } from '#/spaces/core/forms/formQueries';
import type { Form } from '#/spaces/core/types';
import { AnswerCards } from '#/spaces/forms/AnswerCards';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Spinner } from '#/ui/controls/Spinner';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { shareOrCopy } from '#/ui/links/shareOrCopy';
import { copyWithToast } from '#/ui/overlays/copying';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { MONO } from '#/ui/theme/tokens';
import type { LoadedLink, PublicFormState } from './usePublicForm';

export interface PublicBoxProps {
  form: Form;
  /** The server makes a link only for a form that it has. */
  isConfirmed: boolean;
  /**
   * One state for the whole box: the parts below read the link from it and call its actions, and
   * none keeps a copy.
   */
  pub: PublicFormState;
}

/**
 * `loaded` and `failed` don't exclude each other. When both are set, the link and the answers stay
 * visible below the offer to retry. The spinner appears only when there is neither.
 */
export function PublicBox(props: PublicBoxProps) {
  const { pub } = props;
  const t = useT();
  return (
    <Card>
      <Heading size="small">{t('mob.form.public.title')}</Heading>
      {pub.failed && <LoadFailed onRetry={pub.reload} />}
      {pub.loaded && <LinkAndAnswers {...props} {...pub.loaded} />}
      {!pub.loaded && !pub.failed && (
        <Row>
          <Spinner size={16} />
          <Muted aria-live="polite">{t('mob.common.loading')}</Muted>
        </Row>
      )}
    </Card>
  );
}

/**
 * Answers are shown whether or not there is a link, so those already loaded don't depend on one
 * being present. Making a link is blocked while another action runs, after a failed load, when it
 * is uncertain whether one exists, and until the form is confirmed.
 */
function LinkAndAnswers({ form, isConfirmed, pub, link, responses }: PublicBoxProps & LoadedLink) {
  const t = useT();
  return (
    <>
      {link ? (
        <LinkControls form={form} pub={pub} link={link} />
      ) : (
        <>
          <Muted>{t('mob.form.public.help')}</Muted>
          <Button
            icon="link"
            label={t('mob.form.public.make')}
            disabled={pub.busy || pub.failed || !isConfirmed}
            onPress={pub.publish}
          />
        </>
      )}
      {responses.length > 0 && (
        <>
          <Heading size="small">{t('mob.form.public.answers', { n: responses.length })}</Heading>
          <AnswerCards nested fields={form.fields} responses={responses} />
        </>
      )}
      <ErrorText>{pub.error}</ErrorText>
      <Muted>{t('mob.form.public.honest')}</Muted>
    </>
  );
}

/**
 * The shared text holds the title and the link, while the function for copying takes the bare
 * link. It stands outside the components, so it reads its texts with `t` when pressed, not with
 * the hook.
 */
const shareLink = (title: string, link: string) =>
  shareOrCopy(storedText('mob.form.public.shareText', { title, link }), () =>
    copyWithToast(link, t('shared.invite.copied'), t('shared.invite.copyFailed')),
  );

/**
 * Rendered only when a link exists, which is why `link` can't be null here and `isConfirmed` is no
 * longer needed.
 */
function LinkControls({
  form,
  pub,
  link,
}: Omit<PublicBoxProps, 'isConfirmed'> & { link: PublicForm }) {
  const t = useT();
  // Worked out from the token on each render, so a new link shows its new address at once.
  const address = publicFormLink(API_URL, link.token);
  // This number comes with the link and is separate from the list of answers shown below.
  const count = t('mob.form.public.count', { n: link.responses });
  const revokeLabel = t('mob.form.public.revoke');
  // Nothing happens unless the dialog is confirmed. The label of the button is used again for the
  // dialog's confirming button.
  async function revoke() {
    const [title, body] = [t('mob.form.public.revokeTitle'), t('mob.form.public.revokeBody')];
    if (await confirmAsk(title, body, revokeLabel, { destructive: true })) await pub.revoke();
  }
  // Opening and closing share one button that sends the opposite of the current state: for a
  // closed link it calls `setClosed(false)`. Both this and revoking wait while `pub` is busy, so
  // that two changes don't overlap. Sharing changes nothing about the link and stays available.
  return (
    <>
      <AppText
        selectable
        aria-label={t('mob.form.public.link')}
        size="small"
        cap="none"
        style={styles.address}
      >
        {address}
      </AppText>
      <Muted>{link.closed ? `${count} · ${t('mob.form.public.closedNote')}` : count}</Muted>
      <Button
        icon="share"
        label={t('mob.form.public.share')}
        onPress={() => shareLink(form.title, address)}
      />
      <Button
        variant="secondary"
        label={t(link.closed ? 'mob.form.public.open' : 'mob.form.public.close')}
        disabled={pub.busy}
        onPress={() => pub.setClosed(!link.closed)}
      />
      <Button variant="danger-ghost" label={revokeLabel} disabled={pub.busy} onPress={revoke} />
    </>
  );
}

const styles = StyleSheet.create({
  address: { fontFamily: MONO },
});
