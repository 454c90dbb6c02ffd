/**
 * The language of the user, such as "en-GB". Linux tells it in the environment, where it is found at once: `Intl` takes ten
 * milliseconds to wake.
 */
export function systemLocale(): string {
  if (process.platform !== 'linux') return Intl.DateTimeFormat().resolvedOptions().locale;
  const { LC_ALL, LC_MESSAGES, LANG } = process.env;
  const [, language, country] =
    /^([a-z]{2,3})(?:_([A-Z]{2}))?(?:[.@]|$)/.exec(LC_ALL || LC_MESSAGES || LANG || '') ?? [];
  if (!language) return 'en-US'; // none, "C", or a form of which nobody has heard
  return country ? `${language}-${country}` : language;
}

/**
 * Whoever is started from a desktop icon may have no language, or "C". All programs that are started from here inherit that,
 * and would write and read nothing but ASCII.
 */
export function ensureUtf8(env: NodeJS.ProcessEnv, platform: NodeJS.Platform = process.platform): void {
  if (platform === 'win32' || !/^(?:C|POSIX)?$/.test(env.LANG ?? '')) return;
  env.LANG = platform === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8';
}
