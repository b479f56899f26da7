export interface ViewImageOptions {
  format: 'jpg' | 'png';
  /** Of a JPEG, from 0 to 1. */
  quality?: number;
}
