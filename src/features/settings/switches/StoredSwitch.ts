import { inTurn, newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

export interface SwitchStore {
  read(): Promise<boolean>;
  write(isOn: boolean): Promise<unknown>;
}

/** Switches that share a stored entry each read and write all of it, so they take turns. */
const FLIPS = 'settings switches';

/** A switch that shows a flip at once, and returns to the stored value when the flip could not be stored. */
export class StoredSwitch extends Watched<{ isOn: boolean }> {
  private readonly changes = newestLoad();

  constructor(
    private readonly store: SwitchStore,
    meanwhile: boolean,
  ) {
    super({ isOn: meanwhile });
  }

  async load(): Promise<void> {
    const isNewest = this.changes.start();
    const isOn = await this.store.read().catch(() => null);
    if (isOn !== null && isNewest()) this.change({ isOn });
  }

  /** Returns whether the value was stored. It is read back, since some stores don't report errors. */
  async flip(isOn: boolean): Promise<boolean> {
    const isNewest = this.changes.start();
    this.change({ isOn });
    const [isWritten, stored] = await inTurn(FLIPS, async () => {
      const [write] = await Promise.allSettled([this.store.write(isOn)]);
      const written = write.status === 'fulfilled';
      return [written, await this.store.read().catch(() => (written ? isOn : !isOn))] as const;
    });
    if (isNewest()) this.change({ isOn: stored });
    return isWritten && stored === isOn;
  }
}
