import { APPLICATION_NAME } from '../../contracts/application.js';

/** Stands at the head of every bundle's notes, for whoever opens or imports it. */
export const NOTICE = `# Agent export/import

This bundle copies the configuration and the resources of an Agent, so that its setup need not be repeated. It is neither a complete backup nor a promise that the Agent behaves the same elsewhere.

Included: instructions, skills and scripts with their other files, such as pictures; the files of the selected shared Pi plug-ins, with dependencies that are switched off; the coding resources that were configured explicitly and could be read; and a list of the connections and account names that were used, without their settings or definitions.

Not included: stored credentials, sign-ins and permissions, conversations, memory, schedules, working data, outputs, secrets of models and providers, and the coding project itself. The built-in tools come from the ${APPLICATION_NAME} application that receives the Agent.

After an import, ask the Agent to check the accounts of its new place and to explain what has to be set up, signed in to and permitted. Import creates, configures and assigns no connection. Programs, native modules, interpreters and remote services may have to be installed or configured; not all of them can be found beforehand, because scripts can call tools that they name only when they run. No script of this bundle runs during the import, neither for installation nor for a check. Plug-ins are trusted code that may run the next time the Agent runs: review packages first.

Confirm local paths, the accounts and sites that are used, and the model profiles. The same files do not guarantee the same answers, not even with the same model and provider. Files that the user supplied may hold secrets: review them before you share this bundle. Files with the usual names of credentials were left out, but nothing removes secrets from all others.`;
