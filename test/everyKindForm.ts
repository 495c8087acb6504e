/** A form with one question of each kind. Plain data, because phone journeys can't run app code. */
import type { FormContent } from '#/spaces/forms/formContent';

/**
 * The ids `constructor` and `__proto__` are deliberate edge cases: every plain object inherits
 * both names. Code that looks up answers by id in such an object would find an inherited value for
 * a question nobody has answered, and assigning a string to `__proto__` would store nothing. Keep
 * them when changing the fields. The three kinds with `options` also set `other`.
 */
export const everyKindForm: FormContent = {
  title: 'Conference',
  description: 'Tell us about yourself before Friday.',
  fields: [
    { id: 'about', kind: 'section', label: 'About you', help: 'For your badge.' },
    { id: 'constructor', kind: 'text', label: 'Name', required: true, min: 2 },
    { id: 'mail', kind: 'email', label: 'Email' },
    { id: 'phone', kind: 'phone', label: 'Phone' },
    { id: 'site', kind: 'url', label: 'Website' },
    { id: 'age', kind: 'number', label: 'Age', integer: true, min: 0, max: 120 },
    { id: 'day', kind: 'date', label: 'Arrival' },
    { id: 'hour', kind: 'time', label: 'Hour' },
    { id: '__proto__', kind: 'yesno', label: 'First visit?' },
    { id: 'meal', kind: 'choice', label: 'Meal', options: ['Fish', 'Tempeh'], other: true },
    { id: 'talks', kind: 'multi', label: 'Talks', options: ['Design', 'Money'], other: true },
    { id: 'city', kind: 'dropdown', label: 'City', options: ['Bogor', 'Medan'], other: true },
    { id: 'stars', kind: 'rating', label: 'Last year' },
    { id: 'more', kind: 'longtext', label: 'Remarks' },
  ],
};
