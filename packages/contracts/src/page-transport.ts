/**
 * What the desktop shell hands to the page bridge script. The script runs before the page's own code, inside a function whose
 * one parameter is `tevuTransport`; page code never sees it.
 */
export interface PageTransport {
  /** One answer, or the handler's failure as an `Error` with its message. Values are JSON with byte arrays anywhere in them. */
  request(channel: string, ...values: readonly unknown[]): Promise<unknown>;
  /** The events of a channel, in the order in which the main process sent them. Returns the remover. */
  listen(channel: string, listener: (...values: readonly unknown[]) => void): () => void;
  /** Where a dropped or chosen `File` lies on this computer; an empty text for one that is not on the disk. */
  pathForFile(file: object): Promise<string>;
}
