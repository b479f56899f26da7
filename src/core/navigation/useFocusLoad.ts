import { useState } from 'react';

import { newestLoad } from '@/core/lib/async';
import { useWatched, Watched } from '@/core/lib/Watched';

import { useOnFocus, useOnNetworkBack } from './focus';

interface LoadState<Data> {
  /** What was loaded last; it stays when a later load fails. */
  data: Data | null;
  running: 'load' | 'refresh' | null;
  hasFailed: boolean;
}

/** It is given what the screen shows so far. */
type Load<Data> = (shown: Data | null) => Promise<Data>;

class Loader<Data> extends Watched<LoadState<Data>> {
  readonly loads = newestLoad();

  constructor(
    private readonly load: Load<Data>,
    private readonly onFailure: (error: unknown) => void,
  ) {
    super({ data: null, running: 'load', hasFailed: false });
  }

  /** Its user has heard of the first failure. */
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
 * What a screen shows, loaded each time it gains focus, and after a failure when the line is back. Only the load started
 * last counts. The functions given first serve for as long as the screen lives.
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
