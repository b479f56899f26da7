import type { ReactNode } from 'react';

/** Milliseconds of the fades, and the spring with which a card grows to its size. */
export type OverlayMotion = {
  open: number;
  close: number;
  spring?: { friction: number; tension?: number };
};

export type OverlayEntry = {
  id: string;
  content: ReactNode;
  /** The back button while this is the topmost entry. */
  onBack: () => void;
  motion: OverlayMotion;
  /** Its screen is covered by another one. */
  hidden: boolean;
  /** Fading out; touches go through it. */
  leaving?: boolean;
};

/** What lies over the screens, from the lowest to the topmost. */
export class OverlayLayer {
  private list: readonly OverlayEntry[] = [];
  private readonly listeners = new Set<() => void>();

  readonly entries = (): readonly OverlayEntry[] => this.list;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Lays an entry on top, or draws it anew where it lies. */
  put(entry: OverlayEntry): void {
    const known = this.list.some((other) => other.id === entry.id);
    this.change(
      known ? this.list.map((other) => (other.id === entry.id ? entry : other)) : [...this.list, entry],
    );
  }

  /** Begins the fade of an entry; whoever draws it calls `remove` at its end. */
  leave(id: string): void {
    this.change(this.list.map((entry) => (entry.id === id ? { ...entry, leaving: true } : entry)));
  }

  remove(id: string): void {
    this.change(this.list.filter((entry) => entry.id !== id));
  }

  /** The back button: the topmost entry takes it. */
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
