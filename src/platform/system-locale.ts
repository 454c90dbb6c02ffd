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
