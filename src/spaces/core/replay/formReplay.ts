/**
 * How forms change. Only its creator changes a form, and its questions freeze once it is answered.
 * Each member has one response, which only they change and only while the form is open.
 */
import { validateAnswers } from '#/spaces/core/forms/answers';
import { myResponse, responsesOf } from '#/spaces/core/forms/formQueries';
import { hasRequiredFields } from '#/spaces/core/ops/entityFields';
import type { Form, FormResponse, FormState } from '#/spaces/core/types';
import { createdBy, type RulesOf, removeChildren, updated } from './replayRules';

export const formRules: RulesOf<FormState, 'form' | 'response'> = {
  form: {
    put(state, fields, change) {
      const { id, by } = change;
      const old = state.forms.get(id);
      if (state.responses.has(id)) return false;
      // An existing form needs its creator, a new one its required fields. Edits may therefore
      // carry just the fields that change.
      if (old ? old.createdBy !== by : !hasRequiredFields('form', fields)) return false;
      const form = updated<Form>(old ?? createdBy(change), fields, change);
      // Reopening removes the key, so a reopened form doesn't keep a `closed` of false.
      if (old && fields.closed === false) delete form.closed;
      // New questions for an answered form are put back to the old ones without refusing the put,
      // so a title or `closed` sent along still applies.
      if (old && fields.fields && responsesOf(state, id).length > 0) form.fields = old.fields;
      state.forms.set(id, form);
      return true;
    },
    remove(state, change) {
      const { id, by } = change;
      if (state.forms.get(id)?.createdBy !== by) return false;
      // Responses go with their form, whoever wrote them and even when it is closed.
      removeChildren(state.responses, ({ formId }) => formId === id, state.tombstones, change);
      return state.forms.delete(id);
    },
  },

  response: {
    put(state, fields, change) {
      const { id, by, seq } = change;
      const old = state.responses.get(id);
      // The stored `formId` wins, so a response can't move to another form.
      const formId = old?.formId ?? fields.formId;
      const form = formId ? state.forms.get(formId) : undefined;
      if (state.forms.has(id) || !form || form.closed || !fields.answers) return false;
      // An edit needs the response's author; a new response needs a member who has none on this
      // form yet.
      if (old ? old.createdBy !== by : myResponse(state, form.id, by)) return false;
      // Answers are checked against the form as it stands at this point of the log, and a refusal
      // leaves an earlier response untouched.
      const answers = validateAnswers(form, fields.answers);
      if (!answers) return false;
      const before = old ?? { ...createdBy(change), formId, seq };
      state.responses.set(id, updated<FormResponse>(before, { answers }, change));
      return true;
    },
    remove(state, { id, by }) {
      const response = state.responses.get(id);
      // Once the form is closed, even the author can't withdraw a response.
      if (response?.createdBy !== by || state.forms.get(response.formId)?.closed) return false;
      return state.responses.delete(id);
    },
  },
};
