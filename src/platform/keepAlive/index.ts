import * as Location from 'expo-location';
import { applicationId } from 'expo-application';
import { isBatteryOptimizationEnabledAsync } from 'expo-battery';
import { startActivityAsync } from 'expo-intent-launcher';
import { defineTask } from 'expo-task-manager';

import { withSystemScreen } from '../appState/systemScreen';
import { openSystemSettings } from '../linking';
import type { KeepAlive } from './types';

const TASK = 'keep-alive';

/**
 * Android lets an app stay in the background only with a foreground service. This uses the one for the
 * location. Its positions aren't needed, so it asks for the cheapest kind as rarely as possible.
 */
const SERVICE: Location.LocationTaskOptions = {
  accuracy: Location.Accuracy.Lowest,
  timeInterval: 60 * 60_000,
  distanceInterval: 100_000,
  foregroundService: {
    notificationTitle: '正在后台运行',
    notificationBody: '返回时可立即使用',
    killServiceOnDestroy: true,
  },
};

defineTask(TASK, async () => undefined);

/** After a restart of the app the system still has the task, but the service ended with the old process. */
let startedHere = false;

const isRunning = async () => startedHere && (await Location.hasStartedLocationUpdatesAsync(TASK));

/** Null on a phone without such a service. */
export const keepAliveModule: KeepAlive | null = {
  isRunning,
  async start() {
    if (await isRunning()) return true;
    await Location.startLocationUpdatesAsync(TASK, SERVICE);
    startedHere = true;
    return true;
  },
  async stop() {
    if (await Location.hasStartedLocationUpdatesAsync(TASK)) await Location.stopLocationUpdatesAsync(TASK);
    startedHere = false;
    return true;
  },
  isBatteryOptimizationIgnored: async () => !(await isBatteryOptimizationEnabledAsync()),
  async requestBatteryOptimization() {
    const action = 'android.settings.REQUEST_IGNORE_BATTERY_OPTIMIZATIONS';
    await withSystemScreen(() => startActivityAsync(action, { data: `package:${applicationId}` }));
    return !(await isBatteryOptimizationEnabledAsync());
  },
  async openAppSettings() {
    await openSystemSettings();
    return true;
  },
};
