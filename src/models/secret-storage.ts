/** The operating system's keeper of secrets, as far as the stores of this folder need it. */
export interface SecretStorage {
  /** False also where the system could keep texts only in the clear. */
  available(): boolean | Promise<boolean>;
  encrypt(text: string): Uint8Array | Promise<Uint8Array>;
  /** Fails on anything that `encrypt` did not make here. */
  decrypt(bytes: Uint8Array): string | Promise<string>;
}
