export interface ShareOptions {
  /** The MIME type. */
  type?: string;
  /** The title of the share sheet. */
  title?: string;
}
