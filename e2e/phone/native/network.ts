import type { Engine } from '../engine/Engine';
import { SharedObject } from '../engine/expoGlobal';

/** Size of the chunks in which the phone reads a response. */
const PIECE = 8 * 1024;

interface Answer {
  url: string;
  status: number;
  statusText: string;
  headers: [string, string][];
  body: Buffer;
}

export type Network = ReturnType<typeof network>;

/** Simulates the phone's connection, and `fetch` over it. Only this machine can be reached. */
export function network(engine: Engine) {
  let isConnected = true;
  const state = () => ({
    type: isConnected ? 'CELLULAR' : 'NONE',
    isConnected,
    isInternetReachable: isConnected,
  });
  engine.expoModule('ExpoNetwork', { getNetworkStateAsync: async () => state() });

  async function exchange(url: string, init: RequestInit): Promise<Answer> {
    const { hostname } = new URL(url);
    if (!isConnected || hostname !== '127.0.0.1') throw new Error(`Unable to resolve host "${hostname}"`);
    const answer = await fetch(url, init);
    const { status, statusText, headers } = answer;
    return { url, status, statusText, headers: [...headers], body: Buffer.from(await answer.arrayBuffer()) };
  }
  const request = (url: string, init: RequestInit) => engine.waitingFor(exchange(url, init));

  class NativeResponse extends SharedObject {
    answer!: Answer;
    get _rawHeaders() {
      return this.answer.headers;
    }
    get status() {
      return this.answer.status;
    }
    get statusText() {
      return this.answer.statusText;
    }
    get url() {
      return this.answer.url;
    }
    /** Sends the body in chunks, which may end in the middle of a character. */
    async startStreaming() {
      const { body } = this.answer;
      for (let start = 0; start < body.length; start += PIECE)
        this.emit(
          'didReceiveResponseData',
          engine.adopt(new Uint8Array(body.subarray(start, start + PIECE))),
        );
      this.emit('didComplete');
      return null;
    }
    cancelStreaming() {}
    async arrayBuffer() {
      return new Uint8Array(this.answer.body).buffer;
    }
    async text() {
      return this.answer.body.toString();
    }
  }

  class NativeRequest extends SharedObject {
    private readonly cancelling = new AbortController();
    constructor(private readonly response: NativeResponse) {
      super();
    }
    async start(url: string, { method, headers }: RequestInit, body: Uint8Array | null) {
      const { signal } = this.cancelling;
      this.response.answer = await request(url, { method, headers, body: body && Buffer.from(body), signal });
    }
    cancel() {
      this.cancelling.abort();
    }
  }
  engine.expoModule('ExpoFetchModule', { NativeRequest, NativeResponse });

  return {
    /** For the other modules that upload and download. */
    request,
    set(connected: boolean): void {
      isConnected = connected;
      engine.emit('ExpoNetwork', 'onNetworkStateChanged', state());
    },
  };
}
