import { FRAME_MS } from '../engine/Clock';
import { type Engine, quiet } from '../engine/Engine';

const SPRING_FRAMES = 15;

interface Animation {
  frames?: number[];
  toValue?: number;
  iterations?: number;
}

/**
 * Simulates animations, which only end after their duration. Worklets are accepted but never run, since there
 * is no second thread.
 */
export function animations(engine: Engine): void {
  const running = new Map<number, (finished: boolean) => void>();
  engine.quietModule('NativeAnimatedModule', {
    startAnimatingNode(
      id: number,
      _node: number,
      { frames, toValue, iterations }: Animation,
      onEnd: (result: object) => void,
    ) {
      running.set(id, (finished) => {
        running.delete(id);
        onEnd(finished ? { finished, value: toValue } : { finished });
      });
      const isEndless = iterations === -1;
      if (!isEndless)
        engine.clock.after((frames?.length ?? SPRING_FRAMES) * FRAME_MS, () => running.get(id)?.(true));
    },
    stopAnimation: (id: number) => engine.later(() => running.get(id)?.(false)),
  });

  const runtime = quiet(
    // Without this flag every dialog throws.
    { getStaticFeatureFlag: (name: string) => name === 'USE_SYNCHRONIZABLE_FOR_MUTABLES' },
    (name) => (name.startsWith('create') ? {} : undefined),
  );
  const installing = (global: string) => ({
    installTurboModule() {
      engine.defineGlobals({ [global]: runtime });
      return true;
    },
  });
  engine.quietModule('WorkletsModule', installing('__workletsModuleProxy'));
  engine.quietModule('ReanimatedModule', installing('__reanimatedModuleProxy'));
}
