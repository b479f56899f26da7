import type { Engine } from '../engine/Engine';
import { permission, type Permissions } from './permissions';

const FIX_AFTER_MS = 200;
const KASHGAR = { latitude: 39.4704, longitude: 75.9898, accuracy: 10 };

type Position = { latitude: number; longitude: number; accuracy?: number };

/** Simulates the phone's position. As in China, Google's service fails and Android's own answers. */
export function location(engine: Engine, permissions: Permissions) {
  const state = { /** Null if no position is available. */ position: KASHGAR as Position | null };
  const { get, request, demand } = permission(engine, permissions, 'location');
  const tasks = new Set<string>();

  async function unavailable(): Promise<never> {
    throw new Error('LocationServices.API is not available on this device');
  }
  engine.expoModule('ExpoLocation', {
    getForegroundPermissionsAsync: get,
    requestForegroundPermissionsAsync: request,
    hasServicesEnabledAsync: async () => true,
    getCurrentPositionAsync: unavailable,
    getLastKnownPositionAsync: unavailable,
    watchPositionImplAsync: unavailable,
    removeWatchAsync: async () => undefined,
    hasStartedLocationUpdatesAsync: async (task: string) => tasks.has(task),
    async startLocationUpdatesAsync(task: string) {
      demand();
      tasks.add(task);
    },
    stopLocationUpdatesAsync: async (task: string) => void tasks.delete(task),
  });

  type Callback = (value: object) => void;
  engine.quietModule('RNCGeolocation', {
    getCurrentPosition: (_options: object, found: Callback, failed: Callback) =>
      engine.clock.after(FIX_AFTER_MS, () => {
        const { position } = state;
        if (permissions.location !== 'granted')
          failed({ code: 1, message: 'Location permission was not granted.' });
        else if (!position) failed({ code: 2, message: 'No location provider available.' });
        else found({ coords: { accuracy: KASHGAR.accuracy, ...position }, timestamp: engine.clock.now });
      }),
  });
  return state;
}
