import { createStallTimer, STALLED, UNREACHABLE } from './stallTimer';
import type { UploadAnswer, UploadOptions } from './types';

/** Posts a form with `XMLHttpRequest`, which reports the upload's progress on phones and in browsers. */
export function sendForm(url: string, form: FormData, options: UploadOptions): Promise<UploadAnswer> {
  const { fields = {}, headers = {}, signal } = options;
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    const stallTimer = createStallTimer(() => stop(new Error(STALLED)));
    // On the phone, signals have no `reason`.
    const aborted = () => stop(signal?.reason ?? Object.assign(new Error('Aborted'), { name: 'AbortError' }));

    function end(): void {
      stallTimer.end();
      signal?.removeEventListener('abort', aborted);
    }
    function stop(reason: unknown): void {
      end();
      reject(reason);
      request.abort();
    }

    if (signal?.aborted) return aborted();
    signal?.addEventListener('abort', aborted);
    request.upload.onprogress = stallTimer.moved;
    request.onprogress = stallTimer.moved;
    request.onerror = () => stop(new Error(UNREACHABLE));
    request.onload = () => {
      end();
      resolve({ status: request.status, body: request.responseText });
    };
    request.open('POST', url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    request.send(form);
  });
}
