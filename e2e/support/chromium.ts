/** How journeys and benchmarks start the system's Chromium. */

const DISABLED_FEATURES = [
  // Each new window would load two pages for its address bar, which takes two seconds of CPU time.
  ...['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup'],
  // This list replaces Playwright's own, so it repeats what keeps navigation predictable…
  ...['PaintHolding', 'HttpsUpgrades', 'AvoidUnnecessaryBeforeUnloadCheckSync'],
  ...['DestroyProfileOnBrowserClose', 'ThirdPartyStoragePartitioning'],
  // …and what keeps the browser off the network.
  ...['MediaRouter', 'OptimizationHints', 'NetworkTimeServiceQuerying', 'PreconnectToSearch'],
  ...['AimEnabled', 'LensOverlay'],
];

export const launchOptions = {
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  // Without a UTF-8 locale, as in a bare environment, it can't read a chosen file whose path has letters
  // beyond ASCII. Playwright names folders after the titles of tests.
  env: { ...process.env, LC_ALL: 'C.UTF-8' },
  args: [
    '--disable-background-networking',
    `--disable-features=${DISABLED_FEATURES.join(',')}`,
    // Synthetic cameras and microphones, without a permission prompt. The second camera is a depth
    // camera, which a call can't send, so switching cameras needs a third.
    '--use-fake-device-for-media-stream=device-count=3',
    '--use-fake-ui-for-media-stream',
    // Without this, a call never connects on a machine that has only a loopback interface.
    '--allow-loopback-in-peer-connection',
  ],
};
