/**
 * Searches a scenario for faults of the engine: plays it once to count the requests and writes of
 * Ani's phone, and then again and again, with one fault at each of them.
 */
import { requestFaults, writeFaults } from './faults';
import { type Hit, playScenario } from './playScenario';
import { scenarios } from './scenarios';

const REQUEST_FAULTS = Object.keys(requestFaults);
const WRITE_FAULTS = Object.keys(writeFaults);

/** The value of SOAK_CASE that repeats a run. */
const caseName = (scenario: string, hit?: Hit) =>
  hit ? `${scenario}/${hit.fault}/${hit.position}` : scenario;

async function problemsOf(name: string, hit?: Hit): Promise<string[]> {
  const { problems } = await playScenario(scenarios[name]!, hit).catch((error: unknown) => {
    return { problems: [String(error)] };
  });
  const command = `SOAK_CASE=${caseName(name, hit)} npx vitest run test/soak/search`;
  return problems.length > 0 ? [[command, ...problems].join('\n')] : [];
}

/** Every fault at each position, or only one of them, in turn. */
function hitsAt(count: number, faults: string[], isThorough: boolean): Hit[] {
  return Array.from({ length: count }, (_, at) => at + 1).flatMap((position) => {
    const chosen = isThorough ? faults : [faults[position % faults.length]!];
    return chosen.map((fault) => ({ fault, position }));
  });
}

export async function searchScenario(name: string, isThorough: boolean): Promise<string[]> {
  const { requests, writes } = await playScenario(scenarios[name]!);
  const hits = [
    ...hitsAt(requests, REQUEST_FAULTS, isThorough),
    ...hitsAt(writes, WRITE_FAULTS, isThorough),
  ];
  const found = await problemsOf(name);
  // Nearly every fault would only show the same again.
  if (found.length > 0) return found;
  for (const hit of hits) found.push(...(await problemsOf(name, hit)));
  return found;
}

export function repeatCase(repeated: string): Promise<string[]> {
  const [name = '', fault, position] = repeated.split('/');
  return problemsOf(name, fault ? { fault, position: Number(position) } : undefined);
}
