import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { text } from '../../contracts/text.js';
import { isMissing } from '../../kernel/errors.js';

const AddressSchema = z.url({ protocol: /^https?$/ });
const ClientFileSchema = z.object({
  installed: z.object({
    client_id: text(1, 500),
    client_secret: text(1, 500),
    auth_uri: AddressSchema,
    token_uri: AddressSchema,
  }),
});

/** As what Google knows this installation. */
export interface GoogleClient {
  readonly id: string;
  readonly secret: string;
  /** Where the user signs in. */
  readonly authUri: string;
  /** Where tokens come from. */
  readonly tokenUri: string;
}

/** The client that the user has got from Google. Undefined when there is no file, null when it cannot be used. */
export async function findGoogleClient(directory: string): Promise<GoogleClient | null | undefined> {
  const named = process.env.RURAVO_GOOGLE_CLIENT;
  const path = named || join(directory, 'google-client.json');
  try {
    const { installed } = ClientFileSchema.parse(JSON.parse(await readFile(path, 'utf8')));
    return {
      id: installed.client_id,
      secret: installed.client_secret,
      authUri: installed.auth_uri,
      tokenUri: installed.token_uri,
    };
  } catch (error) {
    if (isMissing(error) && !named) return undefined;
    // What a parser says can quote the secret.
    console.error(`${path} is no file of a Google client for desktop applications: nobody can sign in to Google.`);
    return null;
  }
}
