/** The name shown for this phone in the account's list of devices. */

export interface DeviceFacts {
  /** Set by the user, or the manufacturer's default. */
  deviceName?: string | null;
  brand?: string | null;
  modelName?: string | null;
  /** The manufacturer's model codes. */
  modelId?: string | null;
  designName?: string | null;
}

const FACTORY_NAME = /^(qcom|mtk|bt|bluetooth)([-_ ]|$)/i;

/** Ten letters or more that keep changing case and hardly hold a vowel. */
function looksLikeCode(name: string): boolean {
  if (!/^[A-Za-z]{10,}$/.test(name)) return false;
  const isUpper = [...name].map((letter) => letter <= 'Z');
  const changes = isUpper.filter((upper, at) => at > 0 && upper !== isUpper[at - 1]).length;
  const vowels = name.replace(/[^aeiou]/gi, '').length;
  return changes >= 4 && vowels < name.length / 4;
}

const clean = (text?: string | null) => text?.trim() ?? '';
const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

export function androidDeviceLabel(facts: DeviceFacts): string {
  const name = clean(facts.deviceName);
  const isOwn =
    name !== '' &&
    !FACTORY_NAME.test(name) &&
    !looksLikeCode(name) &&
    ![facts.modelId, facts.designName].some((code) => isSame(clean(code), name));
  if (isOwn) return name;

  const brand = clean(facts.brand);
  const model = clean(facts.modelName);
  if (brand && model.toLowerCase().startsWith(brand.toLowerCase())) return model;
  return [brand, model].filter(Boolean).join(' ') || name || 'Android';
}
