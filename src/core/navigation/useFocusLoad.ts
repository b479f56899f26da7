import { useState } from 'react';

import { newestLoad } from '@/core/lib/async';
import { useWatched, Watched } from '@/core/lib/Watched';

import { useOnFocus, useOnNetworkBack } from './focus';

interface LoadState<Data> {
  /** The last loaded data; kept when a later load fails. */
  data: Data | null;
  running: 'load' | 'refresh' | null;
  hasFailed: boolean;
}

/** Loads the data. `shown` is what the screen currently shows. */
type Load<Data> = (shown: Data | null) => Promise<Data>;

class Loader<Data> extends Watched<LoadState<Data>> {
  readonly loads = newestLoad();

  constructor(
    private readonly load: Load<Data>,
    private readonly onFailure: (error: unknown) => void,
  ) {
    super({ data: null, running: 'load', hasFailed: false });
  }

  /** Repeats a failed load. The user already knows of the failure, so another one isn't reported. */
  readonly tryAgain = (): void => void (this.current().hasFailed && this.run('load', () => undefined));

  async run(running: 'load' | 'refresh', onFailure = this.onFailure): Promise<void> {
    const isNewest = this.loads.start();
    if (this.current().running !== running) this.change({ running });
    try {
      const data = await this.load(this.current().data);
      if (isNewest()) this.change({ data, running: null, hasFailed: false });
    } catch (error) {
      if (!isNewest()) return;
      this.change({ running: null, hasFailed: true });
      onFailure(error);
    }
  }
}

/**
 * Loads a screen's data each time it gains focus, and again after a failure when the phone is back online. Only
 * the latest load counts. The functions passed first are used as long as the screen exists.
 */
export function useFocusLoad<Data>(load: Load<Data>, onFailure: (error: unknown) => void) {
  const [loader] = useState(() => new Loader(load, onFailure));
  const state = useWatched(loader);
  useOnFocus(() => {
    void loader.run('load');
    return () => loader.loads.stop();
  });
  useOnNetworkBack(loader.tryAgain);
  return { ...state, reload: () => loader.run('load'), refresh: () => loader.run('refresh') };
}
