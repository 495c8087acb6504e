/** An update of the app on the local server. */
import { createHash, randomBytes } from 'node:crypto';
import app from '../../app.json';
import { packZip } from '../officeFiles';
import { binaryManifest } from '../packageFiles';
import type { World } from './world';

/** Longer than one piece of the hash. */
export const packageOf = (name: string) =>
  new Uint8Array(
    packZip({
      'classes.dex': randomBytes(1_500_000),
      'AndroidManifest.xml': binaryManifest(name, 2),
    }),
  );

export const PACKAGE = packageOf(app.expo.android.package);
/** The native call that opens it. */
export const INSTALLER = 'ExpoIntentLauncher.startActivity';

/** Adds the download location to the local server. `served` is what a download brings. */
export function publishUpdate({ service }: World, announced = PACKAGE) {
  const location = { served: announced };
  const sha256 = createHash('sha256').update(announced).digest('hex');
  const { handle } = service;
  service.handle = async (request) => {
    const { pathname } = new URL(request.url);
    if (pathname === '/downloads/quelmor-android-2.apk') return new Response(location.served);
    if (pathname !== '/downloads/android.json') return handle(request);
    return Response.json({ version: '0.2.0', build: 2, sha256, size: announced.length });
  };
  return location;
}
