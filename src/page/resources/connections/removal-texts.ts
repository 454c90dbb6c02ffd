import { phrase } from '../../shared/language/translate.js';

/** What removing each kind of thing means. */
export const removalTexts = {
  connection: {
    open: phrase('Delete account'),
    name: phrase('Delete account'),
    title: phrase('Delete this saved account?'),
    meaning: phrase(
      'This removes the saved account from this app and clears its assignments from the Agents below in this workspace. It does not delete your account at the service or sign out an external CLI.',
    ),
    confirm: phrase('Delete account'),
  },
  creation: {
    open: phrase('Remove'),
    name: phrase('Remove connection'),
    title: phrase('Remove this setup?'),
    meaning: phrase(
      'This cancels the setup and removes it from the list. Existing accounts, shared tools and Agent assignments are kept. You can start a new setup.',
    ),
    confirm: phrase('Remove now'),
  },
  connector: {
    open: phrase('Remove'),
    name: phrase('Remove connection'),
    title: phrase('Remove this custom connection?'),
    meaning: phrase(
      'This archives the unused custom integration definition and removes it from the list. Its documentation and history are kept. It does not uninstall the CLI or delete your account at the service.',
    ),
    confirm: phrase('Remove now'),
  },
} as const;
