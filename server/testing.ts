import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { createCompany, type RunningCompany } from './company';
import { openSession } from './company/accounts/sessions';
import type { Fields } from './company/base/values';
import { createOutside } from './outside';
import { reservePort } from './reservePort';
import type { Interference, SeenRequest, Watcher } from './shared/wire';

/** Selects requests by method and start of the path (`'POST /api/v1/customers'`), a pattern or a function. */
type Matching = string | RegExp | ((request: SeenRequest) => boolean);

const fits = (matching: Matching, request: SeenRequest) => {
  if (typeof matching === 'function') return matching(request);
  const line = `${request.method} ${request.path}`;
  return typeof matching === 'string' ? line.startsWith(matching) : matching.test(line);
};

interface Fault {
  matching: Matching;
  times: number;
  act: () => Interference | Promise<void>;
}

/**
 * Makes requests go wrong on their way. Each operation lasts for `times` matching requests, or until `clear`.
 */
class Faults {
  private list: Fault[] = [];

  private add(matching: Matching, times: number, act: Fault['act']) {
    this.list.push({ matching, times, act });
  }

  /** Breaks the connection before the service has read the request: nothing is done. */
  refuse(matching: Matching, times = Infinity) {
    this.add(matching, times, () => 'refuse');
  }

  /** Lets the service do the work, but never sends its answer. */
  dropAnswer(matching: Matching, times = Infinity) {
    this.add(matching, times, () => 'drop');
  }

  /** Lets the service do the work, but cuts its answer off. The phone takes it for a complete one. */
  cutAnswer(matching: Matching, times = Infinity) {
    this.add(matching, times, () => 'cut');
  }

  /** Sends this answer instead of the service's; nothing is done. */
  answer(matching: Matching, status: number, body: unknown = {}, times = Infinity) {
    this.add(matching, times, () => ({ status, body }));
  }

  /** Delays the request. Further faults for it still apply. */
  delay(matching: Matching, ms: number, times = Infinity) {
    this.add(matching, times, () => new Promise((resolve) => setTimeout(resolve, ms)));
  }

  /** Makes requests wait until the returned function is called. */
  hold(matching: Matching): () => void {
    let release = () => {};
    const released = new Promise<void>((resolve) => (release = resolve));
    this.add(matching, Infinity, () => released);
    return release;
  }

  clear() {
    this.list = [];
  }

  async meet(request: SeenRequest): Promise<Interference | undefined> {
    for (const fault of [...this.list]) {
      if (fault.times <= 0 || !fits(fault.matching, request)) continue;
      fault.times -= 1;
      const result = await fault.act();
      if (result) return result;
    }
    return undefined;
  }
}

/** A response, reduced to what tests need. */
interface TestAnswer {
  status: number;
  /** The whole body, null when it is no JSON. */
  body: Fields & { code?: unknown; msg?: unknown };
  /** `data` of the envelope. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- tests say what they expect of it
  data: any;
}

export interface TestCompanyOptions {
  /** The clock stands still at this time until the test moves it. Without it, it runs with the system's. */
  now?: string;
  /** Whether to add the demonstration data; on if not given. */
  seed?: boolean;
  env?: Record<string, string | undefined>;
  /** A free one if not given. */
  port?: number;
}

/**
 * Starts the company's backend for one test file, in memory, on a free port:
 *
 *     const company = await startCompany();
 *     afterAll(() => company.stop());
 *     const { data } = await company.as('13900000005').get('/api/v1/teams');
 */
export async function startCompany({ now, seed = true, env = {}, port: wanted }: TestCompanyOptions = {}) {
  const uploadFolder = mkdtempSync(path.join(tmpdir(), 'company-uploads-'));
  const requests: SeenRequest[] = [];
  const faults = new Faults();
  let base = now === undefined ? null : Date.parse(now);
  let shift = 0;
  const clock = {
    now: () => (base ?? Date.now()) + shift,
    advance: (ms: number) => void (shift += ms),
    set: (time: string) => void ([base, shift] = [Date.parse(time), 0]),
  };

  const company: RunningCompany = createCompany({
    databaseFile: ':memory:',
    uploadFolder,
    clock: clock.now,
    seed,
    env: { NODE_ENV: 'test', ...env },
    watcher: (request) => {
      requests.push(request);
      return faults.meet(request);
    },
  });
  const port = wanted ?? (await reservePort());
  const { url } = await company.start(port);

  async function request(
    method: string,
    route: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<TestAnswer> {
    const isForm = body instanceof FormData;
    const answer = await fetch(url + route, {
      method,
      headers: { ...(isForm ? {} : { 'Content-Type': 'application/json' }), ...headers },
      body: body === undefined || isForm ? body : JSON.stringify(body),
    });
    const json = (await answer.json().catch(() => null)) as TestAnswer['body'];
    return { status: answer.status, body: json, data: json?.data };
  }

  const caller = (headers: Record<string, string>) => ({
    get: (route: string) => request('GET', route, undefined, headers),
    post: (route: string, body?: unknown) => request('POST', route, body, headers),
    put: (route: string, body?: unknown) => request('PUT', route, body, headers),
    patch: (route: string, body?: unknown) => request('PATCH', route, body, headers),
    delete: (route: string) => request('DELETE', route, undefined, headers),
  });

  return {
    ...company,
    url,
    clock,
    /** Every request since the start, oldest first. */
    requests,
    faults,

    /** Signs a demo account in without a captcha and returns the tokens. */
    signIn(phone: string) {
      const { token, refreshToken, expiresAt } = openSession(company, phone);
      return { token, refreshToken, sessionExpiresAt: company.time.iso(expiresAt) };
    },

    /** Sends requests as this person, in a session of its own. */
    as(phone: string, headers: Record<string, string> = {}) {
      return caller({ Authorization: `Bearer ${openSession(company, phone).token}`, ...headers });
    },

    /** Sends requests with exactly these headers. */
    with: (headers: Record<string, string> = {}) => caller(headers),

    /** Returns the code of the last SMS to this phone. */
    smsCode: (phone: string) =>
      company.db.one<{ code: string }>(
        'SELECT code FROM sms_outbox WHERE phone = ? ORDER BY rowid DESC',
        phone,
      )?.code,

    /** Makes the backend unreachable until `online` is called, which uses the same address again. */
    offline: () => company.pause(),
    online: () => company.start(port),

    async stop() {
      await company.stop();
      rmSync(uploadFolder, { recursive: true, force: true });
    },
  };
}

export type TestCompany = Awaited<ReturnType<typeof startCompany>>;

/**
 * Starts the simulated external services for one test file, on a free port. Keep them separate from the
 * company's backend. `limit` can reject requests, for example when there are too many.
 */
export async function startOutside(port = 0, limit?: Watcher) {
  const requests: SeenRequest[] = [];
  const faults = new Faults();
  const outside = createOutside(async (request) => {
    requests.push(request);
    return (await faults.meet(request)) ?? limit?.(request);
  });
  const { url } = await outside.start(port);
  return { url, requests, faults, stop: () => outside.stop() };
}
