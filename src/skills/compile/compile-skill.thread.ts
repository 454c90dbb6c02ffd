import { threadWork } from '../../kernel/threads/thread-work.js';
import { compileCliHelpToSkillFiles } from './compile-cli-help.js';
import { compileDocumentToSkillFiles } from './compile-document.js';

export const work = threadWork({ compileDocumentToSkillFiles, compileCliHelpToSkillFiles });
