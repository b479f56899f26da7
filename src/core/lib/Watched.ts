import { useSyncExternalStore } from 'react';

/** A state that changes outside of the screen that shows it. */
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

/** The present state, drawn anew with each change. */
export const useWatched = <State extends object>({ subscribe, current }: Watched<State>): State =>
  useSyncExternalStore(subscribe, current, current);
