/**
 * Adds the settings of one build to `app.json`. `GOOGLE_SERVICES_JSON` is the path of Firebase's
 * configuration file; without it the app builds and runs, but gets no push messages.
 */
export default ({ config }) => {
  const googleServicesFile = process.env.GOOGLE_SERVICES_JSON;
  if (!googleServicesFile) return config;
  return { ...config, android: { ...config.android, googleServicesFile } };
};
