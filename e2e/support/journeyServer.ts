/** A journey's own local server. It runs in the test process, so its state is directly readable. */
import { expect } from '@playwright/test';
import { withKeys } from '#server/account/keys';
import type { Fault, LoggedRequest } from '#server/control/switches';
import { createService, type Service } from '#server/handler';
import { type Json, signIn, type TestClient } from '#server/testClient';
import type { Person, PersonSeed } from './people';
import { JOURNEY_BUILD, type Site, serveBuild } from './site';

export interface JourneyServer extends Site {
  service: Service;
  /** Empties the server, creates these accounts and returns them with their ids. */
  seed<Seeds extends PersonSeed[]>(...seeds: Seeds): Promise<{ [At in keyof Seeds]: Person }>;
  /** Any switch of `server/control/control.ts`. */
  control(path: string, body?: object): Promise<Json>;
  /** Sends a plain text in the direct chat of the two, and returns the stored message. */
  say(from: Person, to: Person, text: string): Promise<Json>;
  /** Makes the next matching request fail or wait; `times` covers more than one. */
  fault(fault: Omit<Fault, 'times'> & { times?: number }): Promise<void>;
  /** The requests received so far, oldest first. */
  requests(): Promise<LoggedRequest[]>;
  /** Waits for these people's keys, which an app publishes some time after its chat list shows. */
  keysPublished(...people: PersonSeed[]): Promise<void>;
  /** Signs in another device without a window, to prepare data through the ordinary API. */
  clientOf(person: PersonSeed): Promise<TestClient>;
}

export async function startJourneyServer(): Promise<JourneyServer> {
  const service = createService();
  const site = await serveBuild(JOURNEY_BUILD, service);
  const control = (path: string, body?: object): Promise<Json> => service.control(path, body);
  return {
    service,
    address: site.address,
    control,
    async seed(...seeds) {
      const { people } = await control('/reset', { people: seeds });
      return people.map(({ id }: Person, at: number) => ({ ...seeds[at], id }));
    },
    say: (from, to, text) => control('/person', { id: from.id, do: 'say', to: to.id, text }),
    fault: (fault) => control('/fault', fault),
    requests: () => control('/log'),
    async keysPublished(...people) {
      const phonesWithKeys = () =>
        [...service.state.accounts.values()]
          .filter((account) => withKeys(account).length > 0)
          .map(({ phone }) => phone);
      const phones = people.map(({ phone }) => phone);
      await expect.poll(phonesWithKeys).toEqual(expect.arrayContaining(phones));
    },
    clientOf: ({ phone }) => signIn(service, { phone }),
    async close() {
      service.close();
      await site.close();
    },
  };
}
