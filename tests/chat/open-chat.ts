import { onTestFinished } from 'vitest';
import { defaultModelProfile } from '../../src/contracts/models/provider.js';
import { piPaths } from '../../src/contracts/paths.js';
import { ChatScreen } from '../../src/page/chat/chat-screen.fixture.js';
import type { Application } from '../kit/application.js';
import { type Desktop, startDesktop } from '../kit/desktop.js';
import { type ScriptedProvider, startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';

export interface OpenChat {
  chat: ChatScreen;
  provider: ScriptedProvider;
  desktop: Desktop;
}

/** The conversation with the assistant in a window of the application. Only its model follows a script. */
export async function openChat(): Promise<OpenChat> {
  const provider = await startScriptedProvider();
  onTestFinished(() => provider.close());
  const { provider: name, model: id } = defaultModelProfile;
  const prepare = ({ directory }: Application) =>
    writeModelsFile(piPaths(directory).agentDir, provider.url, [{ provider: name, id }]);
  const desktop = await startDesktop({ OPENROUTER_API_KEY: 'sk-scripted-0123456789abcdef' }, prepare);
  return { chat: await showChat(desktop), provider, desktop };
}

/** The main window as it is now: each start of the application opens another one. */
export async function showChat(desktop: Desktop): Promise<ChatScreen> {
  const chat = new ChatScreen(await desktop.window('Ulmira'));
  await chat.input.waitFor();
  return chat;
}
