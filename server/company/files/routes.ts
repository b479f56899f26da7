import type { Family } from '../http/family';
import { open } from '../http/routes';

/** Stored files. Their random names protect them: an image view can't send a token. */
export const uploads: Family = {
  routes: [
    open.get('/uploads/:year/:month/:name', ({ company, params: { year, month, name }, headers }) =>
      company.files.answer(`/uploads/${year}/${month}/${name}`, headers.range),
    ),
  ],
};
