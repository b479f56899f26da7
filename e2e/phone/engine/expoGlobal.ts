import { randomUUID } from 'node:crypto';

type Listener = (...args: unknown[]) => void;

/** Base class of Expo's native modules and of the objects that they return. */
export class EventEmitter {
  readonly #listeners = new Map<string, Set<Listener>>();

  constructor(module?: object) {
    // Older packages wrap their module in an emitter to listen to it.
    if (module instanceof EventEmitter) return module;
  }

  addListener(event: string, listener: Listener) {
    this.#listeners.set(event, (this.#listeners.get(event) ?? new Set()).add(listener));
    return { remove: () => this.removeListener(event, listener) };
  }

  removeListener(event: string, listener: Listener): void {
    this.#listeners.get(event)?.delete(listener);
  }

  removeAllListeners(event: string): void {
    this.#listeners.delete(event);
  }

  listenerCount(event: string): number {
    return this.#listeners.get(event)?.size ?? 0;
  }

  emit(event: string, ...args: unknown[]): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...args);
  }
}

export class SharedObject extends EventEmitter {
  release(): void {}
}

/** Props and events of an Expo module's view, for example `['facing', 'onCameraReady']`. */
export type ViewMembers = readonly string[];

function viewConfig(members: ViewMembers) {
  const events = members.filter((name) => /^on[A-Z]/.test(name));
  return {
    validAttributes: Object.fromEntries(members.map((name) => [name, true])),
    directEventTypes: Object.fromEntries(
      events.map((name) => [`top${name.slice(2)}`, { registrationName: name }]),
    ),
  };
}

/** Creates the global `expo`. */
export const expoGlobal = (modules: Record<string, EventEmitter>, views: Map<string, ViewMembers>) => ({
  EventEmitter,
  NativeModule: EventEmitter,
  SharedObject,
  SharedRef: SharedObject,
  modules,
  uuidv4: randomUUID,
  getViewConfig: (module: string) => viewConfig(views.get(module) ?? []),
});
