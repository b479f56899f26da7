export interface ViewImageOptions {
  format: 'jpg' | 'png';
  /** Quality of a JPEG, from 0 to 1. */
  quality?: number;
}
