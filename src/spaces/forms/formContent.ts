/** The part of a form that its maker writes, which is also all that a copy or a public link gets. */
import type { Form } from '#/spaces/core/types';

export type FormContent = Pick<Form, 'title' | 'description' | 'fields'>;

export const formContent = ({ title, description, fields }: FormContent): FormContent => ({
  title,
  ...(description && { description }),
  fields,
});
