/** Filled in by the build (`define`); absent when the client runs without one. */
declare const BUILD_COMMIT: string | undefined;
declare const BUILD_TIME: number | undefined;
declare const BUILD_MODE: string | undefined;

const mode = typeof BUILD_MODE === 'undefined' ? 'development' : BUILD_MODE;

/** Facts about this build. */
export const BUILD = {
  isProduction: mode === 'production',
  isTesting: mode === 'testing',
  isDevelopment: mode === 'development',
  lastCommitHash: typeof BUILD_COMMIT === 'undefined' ? '' : BUILD_COMMIT,
  compilationTime: typeof BUILD_TIME === 'undefined' ? 0 : BUILD_TIME,
};
