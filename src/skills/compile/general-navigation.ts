import { buildCliHelpNavigation } from './cli-navigation.js';
import type { NavDocument, NavigationOptions, SourceDocument } from './nav-document.js';
import type { Mapping } from './open-api/fields.js';
import { buildOpenApiNavigation } from './open-api/navigation.js';
import { buildTextDocumentNavigation } from './text/navigation.js';

/** What a navigation can be made from. */
export type DocumentSource = NavigationOptions &
  (
    | { readonly format: 'cli'; readonly documents: readonly SourceDocument[] }
    | { readonly format: 'openapi'; readonly text: string; readonly specification: Mapping }
    | { readonly format: 'text'; readonly text: string }
  );

export function buildGeneralDocumentNavigation(source: DocumentSource): NavDocument[] {
  switch (source.format) {
    case 'cli':
      return buildCliHelpNavigation(source.documents, source);
    case 'openapi':
      return buildOpenApiNavigation(source.specification, source.text, source);
    case 'text':
      return buildTextDocumentNavigation(source.text, source);
  }
}
