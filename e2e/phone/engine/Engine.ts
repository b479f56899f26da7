import fs from 'node:fs';
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import vm from 'node:vm';

import { phoneBundle } from '../../../scripts/lib/builds.mjs';
import type { Clock } from './Clock';
import { EventEmitter, expoGlobal, type ViewMembers } from './expoGlobal';
import { Realm } from './Realm';
import { ViewTree } from './ViewTree';

const ROOT_TAG = 11;
const WARNING = 2;
/** Maximum number of characters, since a component stack can fill pages. */
const LONGEST_PROBLEM = 1_000;
/** The clock waits for a request for three real seconds; after that the request counts as hanging. */
const POLLING = { looks: 1500, everyMs: 2 };

type CallableModule = Record<string, (...args: unknown[]) => void>;

let compiled: vm.Script | undefined;
const bundle = () =>
  (compiled ??= new vm.Script(fs.readFileSync(phoneBundle(), 'utf8'), { filename: 'bundle' }));

/** Returns an object that has every function: those that aren't given do nothing. */
export const quiet = (members: object, answer: (name: string) => unknown = () => undefined): object =>
  Object.create(
    new Proxy(members, {
      get: (known, name) =>
        name in known || typeof name === 'symbol' || name === 'then'
          ? Reflect.get(known, name)
          : () => answer(name),
    }),
  );

/**
 * Runs the app's Android bundle. The simulated native modules in `../native` are registered here and keep their
 * state when the app restarts.
 */
export class Engine {
  /** What makes a run fail. */
  readonly problems: string[] = [];
  /** All that the app has logged. */
  readonly log: string[] = [];
  readonly views = new ViewTree({
    later: (work) => this.later(work),
    fail: (problem) => this.fail(problem),
    adopt: (value) => this.adopt(value),
  });

  private readonly nativeModules = new Map<string, () => object>();
  private readonly expoModules = new Map<string, object>();
  private readonly expoViews = new Map<string, ViewMembers>();
  private readonly requests = new Set<{ looks: number }>();
  private app?: {
    realm: Realm;
    expo: Record<string, EventEmitter>;
    callable: Map<string, () => CallableModule>;
  };

  constructor(readonly clock: Clock) {}

  /** Registers a module that the app gets from `TurboModuleRegistry` or `NativeModules`. */
  nativeModule(name: string, members: object): void {
    this.nativeModules.set(name, () => this.adopt(members));
  }

  /** Like `nativeModule`, but all functions that aren't given do nothing. */
  quietModule(name: string, members: object = {}): void {
    this.nativeModules.set(name, () => quiet(this.adopt(members)));
  }

  /** Registers a module that the app gets from `requireNativeModule`, and its view's props and events. */
  expoModule(name: string, members: object, view?: ViewMembers): void {
    this.expoModules.set(name, Object.assign(members, { __expo_module_name__: name }));
    if (view) this.expoViews.set(name, view);
  }

  /** Sends the app an event of an Expo module. */
  emit(module: string, event: string, value?: unknown): void {
    this.app?.expo[module]?.emit(event, this.adopt(value));
  }

  /** Sends the app an event of any other native module. */
  emitDeviceEvent(event: string, value?: unknown): void {
    this.call('RCTDeviceEventEmitter', 'emit', event, value);
  }

  /** Calls what the app has registered with `registerCallableModule`. */
  call(module: string, method: string, ...args: unknown[]): void {
    this.app?.callable
      .get(module)?.()
      [method]?.(...this.adopt(args));
  }

  /** Converts a value for a callback of the app. Return values and events are converted automatically. */
  adopt<Value>(value: Value): Value {
    return this.app ? this.app.realm.adopt(value) : value;
  }

  defineGlobals(values: object): void {
    this.app?.realm.define(values);
  }

  /** Runs work a moment later, since the native side never calls back at once. */
  later(work: () => void): void {
    this.clock.after(0, work);
  }

  /**
   * Waits for work outside the phone, which takes real time, while the phone's clock stands still. If the app
   * has ended meanwhile, the promise never resolves.
   */
  async waitingFor<Result>(work: Promise<Result>): Promise<Result> {
    const { app } = this;
    const request = { looks: 0 };
    this.requests.add(request);
    await Promise.allSettled([work]);
    this.requests.delete(request);
    return app === this.app ? work : new Promise(() => {});
  }

  fail(problem: unknown): void {
    const text = (problem as Error | null)?.stack ?? String(problem);
    this.problems.push(text.slice(0, LONGEST_PROBLEM));
  }

  /** Lets this much of the phone's time go by. */
  async pass(ms: number): Promise<void> {
    const end = this.clock.now + ms;
    for (;;) {
      await this.comeToRest();
      const work = this.clock.next(end);
      if (!work) return;
      try {
        work();
      } catch (error) {
        this.fail(error);
      }
    }
  }

  private async comeToRest(): Promise<void> {
    await nextTurn();
    while ([...this.requests].filter((request) => ++request.looks < POLLING.looks).length > 0) {
      await sleep(POLLING.everyMs);
    }
  }

  start(globals: object): void {
    const realm = new Realm();
    const callable = new Map<string, () => CallableModule>();
    const expo = Object.fromEntries(
      [...this.expoModules].map(([name, members]) => [
        name,
        Object.defineProperties(new EventEmitter(), Object.getOwnPropertyDescriptors(realm.adopt(members))),
      ]),
    );
    this.app = { realm, expo, callable };
    this.clock.installIn(realm.global);
    Object.assign(realm.global, {
      expo: expoGlobal(expo, this.expoViews),
      nativeModuleProxy: Object.fromEntries([...this.nativeModules].map(([name, make]) => [name, make()])),
      nativeFabricUIManager: this.views.uiManager(),
    });
    realm.define({
      ...globals,
      TextEncoder,
      atob,
      btoa,
      // Without this, React Native installs its own Promise, which causes an infinite recursion.
      HermesInternal: { hasPromise: () => true, enqueueJob: (job: () => void) => queueMicrotask(job) },
      RN$Bridgeless: true,
      RN$registerCallableModule: (name: string, module: () => CallableModule) =>
        void callable.set(name, module),
      RN$LegacyInterop_UIManager_getConstants: () => ({}),
      RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({ NativeProps: {} }),
      RN$LegacyInterop_UIManager_getDefaultEventTypes: () => ({}),
      __nativeComponentRegistry__hasComponent: () => true,
      nativeLoggingHook: (line: string, level: number) => {
        this.log.push(line);
        if (level >= WARNING) this.fail(line);
      },
    });
    realm.run(bundle());
    const registry = realm.global.RN$AppRegistry as CallableModule;
    registry.runApplication?.('main', realm.adopt({ rootTag: ROOT_TAG, initialProps: {}, fabric: true }));
  }

  /** Ends the app as the system does: without a word. */
  async stop(): Promise<void> {
    this.app = undefined;
    await nextTurn();
    this.clock.cancelTimersOfApp();
    this.requests.clear();
    this.views.clear();
  }
}
