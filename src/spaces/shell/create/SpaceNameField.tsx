/** The field for the name of a space, with the server's length limit. */
import { useT } from '#/i18n/t';
import { Field, type FieldProps } from '#/ui/fields/Field';

const MAX_NAME = 60;

export function SpaceNameField(props: Omit<FieldProps, 'label'> & { value: string }) {
  const label = useT()('mob.space.new.namePlaceholder');
  return <Field label={label} maxLength={MAX_NAME} count={props.value.length} {...props} />;
}
