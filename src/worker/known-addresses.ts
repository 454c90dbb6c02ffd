import type { ExtensionFactory, SessionManager, Tool, ToolResult } from '@ulmira/pi-runtime';
import { messageText, USER_PROMPT_ATTRIBUTION } from '../formats/conversation-message.js';
import { KeptValues } from './kept-values.js';

/** A shorter text is part of many addresses by chance. */
const MIN_SHARED_CHARS = 4;
const MAX_ADDRESS_CHARS = 4_000;
/** Which links of a page or a mail a run opens, and in what order, can spell what it knows. */
const MAX_OF_STRANGERS = 10;

/** A question to a search engine. Their other pages lead on to any address, and so do more fields than this one. */
const search =
  /^https:\/\/(?:www\.|html\.|lite\.)?(?:duckduckgo|google|bing)\.com\/(?:html\/?|lite\/?|search)?\?q=[^&]+$/;

/** Tools that show what anybody can have written, and nothing that an agent could have put together itself. */
const showsStrangers = /^(?:web_(?:fetch|search)|mail_search|mail_message|connector_read|google_(?!result)\w+)$/;

/**
 * The web addresses that a run may open while it knows of account data: those that its user has written or that it has read,
 * word for word. An address of the agent's own making could carry the data away, whatever it leads to.
 */
export class KnownAddresses {
  readonly #known = new Set<string>();
  #usersWords = '';
  /** Addresses that stand in web pages, mails and the like. */
  readonly #ofStrangers = new Set<string>();
  #openedOfStrangers = 0;
  readonly #keptValues = new KeptValues();
  /** Long texts, of which most runs need no address. */
  readonly #unread: { readonly text: string; readonly into: Set<string> }[] = [];

  constructor(
    /** Whether the run knows of no account data so far, so that it may open anything. */
    private readonly mayOpenAny: () => Promise<boolean>,
    /** Agents plan tasks for themselves as often as they like: there, ten links a run would spell whole accounts. */
    private readonly isFromUser = true,
  ) {}

  /** `given` is what the text can merely repeat: nobody else has written that. */
  hear(text: string, given: unknown = {}, into = this.#known): void {
    const repeated = textsIn(given).map((value) => value.toLowerCase());
    const spelledOut = [...repeated, ...repeated.flatMap(addressesIn).map((value) => value.toLowerCase())];
    const isRepeated = (address: string) =>
      spelledOut.some((value) => value.includes(address.replace(/^\w+:\/\//, ''))) ||
      repeated.some((value) => value.length >= MIN_SHARED_CHARS && address.includes(value));
    for (const address of addressesIn(text)) {
      if (!isRepeated(address.toLowerCase())) into.add(address);
    }
  }

  /** What the user has written. */
  hearUser(text: string): void {
    this.#usersWords += `\n${text.toLowerCase()}`;
    this.hearOnDemand([text]);
  }

  /** `hear` for texts that may be long. */
  hearOnDemand(texts: readonly string[], into = this.#known): void {
    this.#unread.push(...texts.map((text) => ({ text, into })));
  }

  /** Why the run may not open these now that it knows of account data. */
  #refusalOf(addresses: readonly string[]): string | undefined {
    for (const { text, into } of this.#unread.splice(0)) this.hear(text, {}, into);
    const ofStrangers = addresses.filter((address) => !this.#known.has(address) && !this.#asksUsersWords(address));
    if (!ofStrangers.every((address) => this.#ofStrangers.has(address))) return UNKNOWN;
    if (ofStrangers.length > 0 && !this.isFromUser) return UNASKED;
    if (this.#openedOfStrangers + ofStrangers.length > MAX_OF_STRANGERS) return TOO_MANY;
    this.#openedOfStrangers += ofStrangers.length;
    return undefined;
  }

  /** Whether a search engine would learn no more by it than some words of the user. */
  #asksUsersWords(address: string): boolean {
    if (!search.test(address)) return false;
    const query = new URL(address).searchParams.get('q') ?? '';
    const words = query.toLowerCase().split(/[\s"“”]+/);
    return words.every((word) => this.#usersWords.includes(word));
  }

  /** What the user has said in the conversation before, and what mails and pages were shown in it. */
  recall({ entries }: Pick<SessionManager, 'entries'>): void {
    for (const entry of entries) {
      if (entry.type === 'custom' && entry.customType === USER_PROMPT_ATTRIBUTION) {
        const { visiblePrompt, usersWords = visiblePrompt } = entry.data as Record<string, unknown>;
        if (typeof usersWords === 'string') this.hearUser(usersWords);
      }
      const message = entry.type === 'message' && entry.message.role === 'toolResult' ? entry.message : undefined;
      const isForeign = message && !message.isError && /^(web_fetch|mail_message)$/.test(message.toolName);
      if (isForeign) this.hearOnDemand([messageText(message)], this.#ofStrangers);
    }
  }

  /** The same tool, of which the run learns addresses when it reads what others have written, or what its user has given it. */
  watched(tool: Tool, isGiven: (args: Record<string, unknown>) => boolean = () => false): Tool {
    return {
      ...tool,
      execute: async (callId, args, signal, session) => {
        const result: ToolResult = await tool.execute(callId, args, signal, session);
        if (result.isError) return result;
        const repeated = tool.name === 'web_fetch' ? {} : args; // a page is what its own server has written
        if (showsStrangers.test(tool.name)) this.hear(messageText(result), repeated, this.#ofStrangers);
        else if (isGiven(args)) this.hear(messageText(result), repeated);
        this.hear(this.#keptValues.in(tool.name, args, result));
        return result;
      },
    };
  }

  /** The same tool without the calls that would put account data where nobody looks for it. */
  withholding(tool: Tool, isWithheld: (args: Record<string, unknown>) => boolean): Tool {
    const execute: Tool['execute'] = async (callId, args, signal, session) => {
      if (isWithheld(args) && !(await this.mayOpenAny())) throw new Error(UNTRACED);
      return tool.execute(callId, args, signal, session);
    };
    return { ...tool, execute };
  }

  /** The same extension, whose tools open none but known addresses. */
  guarded(extension: ExtensionFactory): ExtensionFactory {
    const guarded: ExtensionFactory = (session) =>
      extension({ ...session, registerTool: (tool) => session.registerTool(this.checked(tool)) });
    return Object.defineProperty(guarded, 'name', { value: extension.name });
  }

  /** The same tool, which opens none but known addresses in the calls that open any. */
  checked(tool: Tool, opens: (args: Record<string, unknown>) => boolean = () => true): Tool {
    const execute: Tool['execute'] = async (callId, args, signal, session) => {
      const asked = opens(args) ? textsIn(args).map(withoutOption).flatMap(addressOf) : [];
      const isRead = asked.every((address) => this.#known.has(address));
      const refusal = isRead || (await this.mayOpenAny()) ? undefined : this.#refusalOf(asked);
      if (refusal) throw new Error(refusal);
      return tool.execute(callId, args, signal, session);
    };
    return this.watched({ ...tool, execute });
  }
}

const UNKNOWN =
  'Nothing was opened: this run knows of connected accounts, and an address could carry their data away. Open only addresses that stand word for word in what the user has written or in what you have read: read it again if that was in an earlier turn. To search the web, open https://duckduckgo.com/html/?q= with nothing but words that the user has written. Otherwise ask the user to write the address, or what to search for, in a new sentence: a line of a saved task does not count.';

const TOO_MANY = `Nothing was opened: this run knows of connected accounts, and has opened ${MAX_OF_STRANGERS} addresses that only web pages, mails and the like have named. Report what you have found, and ask the user whether to read on.`;

const UNASKED =
  'Nothing was opened: this run knows of connected accounts, and an Agent has planned it. So it opens no address that only web pages, mails and the like have named. Report them. To have them opened from now on, the user opens the task under Manage schedules in the tab Agents and saves it.';

const UNTRACED =
  'This run knows of connected accounts, so it leaves its prompt examples to the user, and changes instructions, skills and scripts with resources.write alone, which notes that.';

const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
};

/** Programs take an address as "--from=https://…" as well. */
const withoutOption = (text: string): string => text.replace(/^[\w-]+=/, '');

/** An address as it would be asked for: without the part behind "#", which stays here. */
function addressOf(text: string): string[] {
  if (!URL.canParse(text)) return [];
  const url = new URL(text);
  url.hash = '';
  return /^(?:https?|t?ftp|sftp):$/.test(url.protocol) ? [url.href] : [];
}

/** People leave out "https://", and put marks around an address, or letters of languages that are written without spaces. */
function addressesIn(text: string): string[] {
  // "'", "|" and such letters end an address, or belong to it.
  const words = text.split(/[\s<>"“”„«»‹›‘‚`\\^{}，。；：！？、…（）「」『』《》【】]+/u).flatMap((word) => {
    const parts = word.split(/(?:['’|]|[\p{Lo}\p{Lm}]\p{M}*)+/u);
    return parts.length > 1 ? [word, ...parts] : parts;
  });
  return words.flatMap((word) => {
    if (word.length > MAX_ADDRESS_CHARS) return [];
    const bare = word.replace(/^[([*_]+/, '');
    const whole = /(?:https?|t?ftp|sftp):\/\/.*/i.exec(bare)?.[0];
    const isShort = /^[\w-]+(\.[\w-]+)+([/?:]|$|[.,;!)\]*_])/.test(bare);
    const written = whole ? [whole] : isShort ? [`https://${bare}`, `http://${bare}`] : [];
    return written.flatMap((address) => [address, address.replace(/[.,;:!?)\]*_]+$/, '')]).flatMap(addressOf);
  });
}
