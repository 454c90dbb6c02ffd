import { literally } from '../../kernel/text.js';

/** What a command may do, in absolute paths. */
export interface Confinement {
  readonly root: string;
  /** Holds the root, and other agents that nobody may reach. */
  readonly agentsFolder: string;
  readonly writable: string;
  /** Stays as it is, although it lies in the writable tree. */
  readonly fixed: string | undefined;
  readonly inputs: readonly string[];
  /** Trees that nobody reads, although they may lie in an input. */
  readonly closed: readonly string[];
  /** Files that can be read wherever they lie. */
  readonly credentialFiles: readonly string[];
  /** When false, nothing reaches the network or what the agent goes by in its next runs. */
  readonly isOpen: boolean;
}

const systemTrees = ['/System', '/usr', '/bin', '/sbin', '/Library', '/opt/homebrew', '/private/etc/ssl'];
const systemFiles = [
  '/',
  '/dev/null',
  '/dev/urandom',
  '/dev/random',
  '/private/etc/hosts',
  '/private/etc/resolv.conf',
  '/private/etc/localtime',
];

const openNetwork = [
  '(allow mach-lookup)',
  '(allow network-outbound)',
  '(deny network-outbound (remote unix-socket))',
  '(allow network-outbound (remote unix-socket (path-literal "/private/var/run/mDNSResponder")))',
];
/**
 * Of the system's services, these alone keep to the computer: they tell users and changes of the time, and take logs. Others
 * look up names or fetch pages for whoever asks, which carries data away as well.
 */
const localServices = ['opendirectoryd.libinfo', 'notification_center', 'logger'].map(
  (name) => `(global-name "com.apple.system.${name}")`,
);

/**
 * The text by which macOS confines a program. Later lines win, and none without a filter has to win over one that has one.
 * Those that do not apply stay empty.
 */
export function sandboxProfile(confinement: Confinement): string {
  const { root, agentsFolder, writable, fixed, inputs, closed, credentialFiles, isOpen } = confinement;
  const readable = [...[root, ...inputs, ...credentialFiles, ...systemTrees].map(tree), ...systemFiles.map(file)];
  const lines = [
    '(version 1)',
    '(deny default)',
    '(allow process-fork)',
    '(allow process-exec)',
    '(allow sysctl-read)',
    // Either of the two would tell the arguments and the environment, keys included, of all the user's programs.
    '(deny sysctl-read (sysctl-name-regex #"procargs"))',
    '(deny process-info-pidinfo)',
    '(allow process-info-pidinfo (target same-sandbox))',
    ...(isOpen ? openNetwork : [`(allow mach-lookup ${localServices.join(' ')})`]),
    '(allow file-read-metadata)',
    `(allow file-read* ${readable.join(' ')})`,
    `(allow file-write* ${tree(writable)} (literal "/dev/null"))`,
    fixed === undefined ? '' : `(deny file-write* ${tree(fixed)})`,
    isOpen ? '' : `(deny file-write* (regex ${quoted(ownTexts(root))}))`,
    closed.map((path) => `(deny file-read* ${tree(path)})`).join('\n'),
    String.raw`(deny file-read* file-write* (regex "\\.ruravo(/|$)"))`,
    `(deny file-read* file-write* (require-all ${tree(agentsFolder)} (require-not ${tree(root)})))`,
    credentialFiles.length > 0 ? `(allow file-read* ${credentialFiles.map(tree).join(' ')})` : '',
  ];
  return lines.map((line) => `${line}\n`).join('');
}

const ownTexts = (root: string): string => {
  const names = ['agents\\.md', 'skills', 'scripts'].map(
    (name) => name.replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`), // the disk may take "Skills" for "skills"
  );
  return `^${literally(root)}/(${names.join('|')})(/|$)`;
};

const tree = (path: string): string => `(subpath ${quoted(path)})`;
const file = (path: string): string => `(literal ${quoted(path)})`;

function quoted(path: string): string {
  if ([...path].some((character) => character < ' ')) {
    throw new Error('Control characters are not supported in Bash paths.');
  }
  return JSON.stringify(path);
}
