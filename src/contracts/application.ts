/** The display name, fixed at build. */
export const APPLICATION_NAME = 'Ulmira';

/** The name to show where no settings are at hand. */
export const defaultBrand = APPLICATION_NAME;

/** The project's own page. Public services want to know who asks them. */
export const PROJECT_ADDRESS = 'https://ulmira.example';
