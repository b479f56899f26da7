import type { ReactNode } from 'react';

/** Durations of the fades in milliseconds, and the spring that animates a card's size. */
export type OverlayMotion = {
  open: number;
  close: number;
  spring?: { friction: number; tension?: number };
};

export type OverlayEntry = {
  id: string;
  content: ReactNode;
  /** Runs on the back button while this is the topmost entry. */
  onBack: () => void;
  motion: OverlayMotion;
  /** Its screen is covered by another one. */
  hidden: boolean;
  /** Fading out; touches go through it. */
  leaving?: boolean;
};

/** Overlays of one layer, from the lowest to the topmost. */
export class OverlayLayer {
  private list: readonly OverlayEntry[] = [];
  private readonly listeners = new Set<() => void>();

  readonly entries = (): readonly OverlayEntry[] => this.list;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Adds an entry on top, or updates it in place. */
  put(entry: OverlayEntry): void {
    const known = this.list.some((other) => other.id === entry.id);
    this.change(
      known ? this.list.map((other) => (other.id === entry.id ? entry : other)) : [...this.list, entry],
    );
  }

  /** Starts to fade out an entry. The view that draws it calls `remove` afterwards. */
  leave(id: string): void {
    this.change(this.list.map((entry) => (entry.id === id ? { ...entry, leaving: true } : entry)));
  }

  remove(id: string): void {
    this.change(this.list.filter((entry) => entry.id !== id));
  }

  /** Passes the back button to the topmost entry. Returns false when there is none. */
  readonly back = (): boolean => {
    const top = this.list.findLast(isOpen);
    top?.onBack();
    return top !== undefined;
  };

  private change(list: readonly OverlayEntry[]): void {
    this.list = list;
    this.listeners.forEach((listener) => listener());
  }
}

export const isOpen = (entry: OverlayEntry): boolean => !entry.hidden && !entry.leaving;

/** Sheets and dialogs of screens, above them the messages that may come from anywhere, above all a running update. */
export const overlayLayers = {
  sheet: new OverlayLayer(),
  dialog: new OverlayLayer(),
  update: new OverlayLayer(),
};
