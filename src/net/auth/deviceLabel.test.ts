/*
 * Runs `androidDeviceLabel` on a table of facts: a trimmed name of the user's own wins, then brand
 * with model, then the rejected name, then a fixed word.
 */
import { expect, test } from 'vitest';
import { androidDeviceLabel, type DeviceFacts } from './deviceLabel';

test('the device label of this phone', () => {
  const maker = { brand: 'Acme', modelName: 'Nine', modelId: 'AC-9', designName: 'nine_g' };
  // 'xKqRtBnWvZ' changes case nine times without a vowel, so it counts as a code.
  const cases: [DeviceFacts, string][] = [
    [{ ...maker, deviceName: " Ani's phone " }, "Ani's phone"],
    [{ ...maker, deviceName: 'qcom-1' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'Bluetooth' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'ac-9' }, 'Acme Nine'],
    [{ ...maker, deviceName: 'xKqRtBnWvZ' }, 'Acme Nine'],
    [{ ...maker, modelName: 'ACME Ten' }, 'ACME Ten'],
    [{ deviceName: 'qcom-1' }, 'qcom-1'],
    [{}, 'Android'],
  ];
  for (const [facts, label] of cases) expect(androidDeviceLabel(facts)).toBe(label);
});
