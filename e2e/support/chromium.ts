/** How journeys and benchmarks start the system's Chromium. */
export const launchOptions = {
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: [
    '--disable-background-networking',
    // Synthetic cameras and microphones, without a permission prompt. The second camera is a depth
    // camera, which a call can't send, so switching cameras needs a third.
    '--use-fake-device-for-media-stream=device-count=3',
    '--use-fake-ui-for-media-stream',
    // Without this, a call never connects on a machine that has only a loopback interface.
    '--allow-loopback-in-peer-connection',
  ],
};
