/** A field for an amount of money. The amount stays text until the form reads it. */
import { decimalsOf } from '#/spaces/core/values/money';
import { useLedger } from '#/spaces/ledger/ledgerContext';
import { Field, type FieldProps } from '#/ui/fields/Field';
import { moneyText, readAmount, typedAmount } from './moneyText';

interface AmountFieldProps extends Pick<FieldProps, 'label' | 'error' | 'autoFocus' | 'a11yHint'> {
  value: string;
  onChange(text: string): void;
  /** Undefined while the form has no currency yet. */
  currency: string | undefined;
  /** Shows how the text is read: "1.500" is fifteen hundred dollars, but one and a half dinars. */
  echo?: boolean;
}

export function AmountField({ value, onChange, currency, echo, ...field }: AmountFieldProps) {
  const { lang } = useLedger();
  const amount = echo && currency ? readAmount(value, currency) : null;
  return (
    <Field
      {...field}
      value={value}
      onChangeText={(text) => onChange(currency ? typedAmount(text, currency, lang, value) : text)}
      placeholder="0"
      suffix={currency}
      inputMode={currency && decimalsOf(currency) === 0 ? 'numeric' : 'decimal'}
      hint={amount && currency ? moneyText(amount, currency, lang) : undefined}
    />
  );
}
