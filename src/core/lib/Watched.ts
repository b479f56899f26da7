import { useSyncExternalStore } from 'react';

/** Observable state that lives outside the components that show it. */
export class Watched<State extends object> {
  private readonly listeners = new Set<() => void>();

  constructor(private state: State) {}

  readonly current = (): State => this.state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  protected change(changes: Partial<State>): void {
    this.state = { ...this.state, ...changes };
    this.listeners.forEach((listener) => listener());
  }
}

/** Returns the current state, and re-renders the component on each change. */
export const useWatched = <State extends object>({ subscribe, current }: Watched<State>): State =>
  useSyncExternalStore(subscribe, current, current);
