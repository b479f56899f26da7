import { onNewPhone } from '../node/newPhone';
import type { KeepAlive } from './types';

const newService = () => ({
  running: false,
  startable: true,
  exempt: false,
  /** Makes every operation fail. */
  broken: false,
  /** The operations in the order they were called. */
  calls: [] as (keyof KeepAlive)[],
});

export const keepAliveService = newService();

function called(operation: keyof KeepAlive): void {
  keepAliveService.calls.push(operation);
  if (keepAliveService.broken) throw new Error(`keep-alive failure: ${operation}`);
}

const present: KeepAlive = {
  async start() {
    called('start');
    return (keepAliveService.running = keepAliveService.startable);
  },
  async stop() {
    called('stop');
    keepAliveService.running = false;
    return true;
  },
  async isRunning() {
    called('isRunning');
    return keepAliveService.running;
  },
  async isBatteryOptimizationIgnored() {
    called('isBatteryOptimizationIgnored');
    return keepAliveService.exempt;
  },
  async requestBatteryOptimization() {
    called('requestBatteryOptimization');
    return (keepAliveService.exempt = true);
  },
  async openAppSettings() {
    called('openAppSettings');
    return true;
  },
};

export let keepAliveModule: KeepAlive | null = present;

/** Simulates a phone with or without the module. */
export function installKeepAlive(installed: boolean): void {
  keepAliveModule = installed ? present : null;
}

onNewPhone(() => {
  Object.assign(keepAliveService, newService());
  installKeepAlive(true);
});
