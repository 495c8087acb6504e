/**
 * Public links of forms. Anyone with the token reads the questions and answers them; the form's
 * maker and the space's owner manage the link. The page checks answers, the server only their shape.
 */

import { changed } from '../core/events';
import { secret, serverId } from '../core/ids';
import { type Body, flag, list, optionalText, record, text } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, type OpenCall, openRoute, route } from '../core/routes';
import { isSpace, type SpaceChat, spaceOf } from './access';
import type { PublicForm } from './types';

/** Texts are measured in UTF-16 units, two for each character that the app allows. */
const MOST = { title: 400, description: 2000, fields: 30, answer: 4000, picks: 21 };

export const publicFormRoutes = [
  route('POST /v1/spaces/:space/forms/:form/public', publish),
  route('GET /v1/spaces/:space/public-forms', (call) => {
    const { chat } = spaceOf(call);
    // The list leaves out forms that the caller may not manage instead of refusing, so a plain
    // viewer gets an empty list.
    const forms = [...chat.space.publicForms.values()];
    return { forms: forms.filter((form) => mayManage(call, chat, form)).map(linkView) };
  }),
  route('GET /v1/public-forms/:token/responses', (call) => ({
    responses: toManage(call).form.responses,
  })),
  route('PUT /v1/public-forms/:token', (call) => {
    const { chat, form } = toManage(call);
    form.closed = flag(call.body, 'closed');
    changed(call.state, chat);
    return undefined;
  }),
  route('DELETE /v1/public-forms/:token', (call) => {
    const { chat, form } = toManage(call);
    chat.space.publicForms.delete(form.formId);
    changed(call.state, chat);
    return undefined;
  }),
  openRoute('GET /v1/public-forms/:token', (call) => {
    // Readers get the questions and the closed flag, while the maker and the responses stay
    // behind. A closed form can still be read; it is `answer` that turns new responses away.
    const { content, closed } = byToken(call).form;
    return { ...content, closed };
  }),
  openRoute('POST /v1/public-forms/:token/responses', answer),
];

const linkView = ({ formId, token, responses, closed }: PublicForm) => ({
  formId,
  token,
  responses: responses.length,
  closed,
});

/**
 * Membership comes first: a maker who has left the space loses the link, although `makerId` still
 * names them.
 */
const mayManage = ({ me }: Call, chat: SpaceChat, form: PublicForm) =>
  chat.members.has(me.id) && (me.id === form.makerId || me.id === chat.space.ownerId);

/**
 * Searches the forms of all spaces, since they are kept by form id and not by token. Once a link
 * is deleted its token matches nothing and ends in `not_found`.
 */
function byToken({ state, ids }: OpenCall) {
  for (const chat of [...state.chats.values()].filter(isSpace)) {
    const form = [...chat.space.publicForms.values()].find(({ token }) => token === ids.token);
    if (form) return { chat, form };
  }
  return refuse('not_found');
}

/** The token is public, so it proves nothing about the caller. */
function toManage(call: Call) {
  // An unknown token ends in `not_found` here, before the caller's rights are looked at.
  const found = byToken(call);
  return mayManage(call, found.chat, found.form) ? found : refuse('forbidden');
}

/** The author of the first operation that writes the form. */
function makerOf(chat: SpaceChat, formId: string): string | undefined {
  // `find` stops at the earliest match, so later edits by other people don't change the maker. A
  // form that was never written has no maker, and `publish` then refuses it.
  return chat.messages.find(({ kind, body }) => {
    const op: Body = kind === 'op' && body ? JSON.parse(body) : {};
    return op.t === 'put' && op.e === 'form' && op.id === formId;
  })?.authorId;
}

/**
 * Makes the link, or refreshes the copied questions of an existing one. Edits in the log don't
 * reach the public page until this runs again.
 */
function publish(call: Call) {
  const { state, me, ids, body } = call;
  const { chat, member } = spaceOf(call);
  const formId = ids.form ?? '';
  if (member.role === 'viewer' || makerOf(chat, formId) !== me.id) refuse('forbidden');
  if (chat.frozen) refuse('group_frozen');
  const content = {
    title: text(body, 'title', MOST.title),
    description: optionalText(body, 'description', MOST.description),
    fields: list(body, 'fields', MOST.fields).map((field) => record(field, 'a question')),
  };
  const { publicForms } = chat.space;
  const fresh = { formId, token: secret(), makerId: me.id, closed: false, responses: [] };
  // The order of the spreads matters. An earlier link overrides the fresh values, so token, maker,
  // closed flag and responses survive, and the new content comes last to replace the old. A closed
  // form with three responses stays closed and keeps all three under the same address.
  const form = { ...fresh, ...publicForms.get(formId), content };
  publicForms.set(formId, form);
  changed(state, chat);
  return linkView(form);
}

const isAnswerText = (value: unknown) => typeof value === 'string' && value.length <= MOST.answer;

/**
 * `Number.isFinite` doesn't convert its argument, so null, true and nested objects fail. A list
 * may hold up to 21 texts, and an empty one passes.
 */
const isAnswer = (value: unknown) =>
  Array.isArray(value)
    ? value.length <= MOST.picks && value.every(isAnswerText)
    : Number.isFinite(value) || isAnswerText(value);

function answer(call: OpenCall) {
  const { state, body } = call;
  const { form } = byToken(call);
  if (form.closed) refuse('form_closed');
  const answers = record(body.answers, 'answers');
  // Answers are matched against the published copy, not against the form's current state in the
  // log.
  const isAsked = (id: string) => form.content.fields.some((field) => field.id === id);
  // One bad entry refuses the whole response before anything is stored. Questions without an
  // answer are not reported.
  if (!Object.entries(answers).every(([id, value]) => isAsked(id) && isAnswer(value)))
    refuse('invalid_request', { message: 'an answer belongs to no question or is malformed' });
  const createdAt = new Date(state.clock.now()).toISOString();
  form.responses.push({ id: serverId('r'), createdAt, answers });
  return undefined;
}
