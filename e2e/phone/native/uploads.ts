import type { Engine } from '../engine/Engine';
import type { Disk } from './Disk';
import type { Network } from './network';

const BOUNDARY = 'phone-form-boundary';

type HeaderList = [string, string][];
type Part = { headers: HeaderList; string?: string; uri?: string };
type Body = { string?: string; formData?: Part[] };

/** Simulates `XMLHttpRequest`, which sends the forms with files. */
export function uploads(engine: Engine, network: Network, disk: Disk): void {
  const running = new Map<number, AbortController>();

  const multipart = (parts: Part[]) =>
    Buffer.concat([
      ...parts.flatMap(({ headers, string = '', uri }) => [
        Buffer.from(`--${BOUNDARY}\r\n${headers.map((header) => `${header.join(': ')}\r\n`).join('')}\r\n`),
        uri ? disk.read(uri) : Buffer.from(string),
        Buffer.from('\r\n'),
      ]),
      Buffer.from(`--${BOUNDARY}--\r\n`),
    ]);

  async function send(
    method: string,
    url: string,
    id: number,
    given: HeaderList,
    { string, formData }: Body,
  ) {
    const { signal } = running.set(id, new AbortController()).get(id)!;
    const tell = (event: string, ...values: unknown[]) =>
      engine.later(() => engine.emitDeviceEvent(event, [id, ...values]));
    try {
      const body = formData ? multipart(formData) : string;
      const headers = new Headers(given);
      if (formData) headers.set('content-type', `multipart/form-data; boundary=${BOUNDARY}`);
      const answer = await network.request(url, { method, headers, body, signal });
      if (body) tell('didSendNetworkData', body.length, body.length);
      tell('didReceiveNetworkResponse', answer.status, Object.fromEntries(answer.headers), url);
      tell('didReceiveNetworkData', answer.body.toString());
      tell('didCompleteNetworkResponse', null);
    } catch (error) {
      if (!signal.aborted) tell('didCompleteNetworkResponse', String(error));
    }
  }

  engine.quietModule('Networking', {
    sendRequest: send,
    abortRequest: (id: number) => running.get(id)?.abort(),
  });
}
