import { openSystemSettings } from '../linking/index.web';
import { registerDevice } from '../web/device.web';
import type { KeepAlive } from './types';

const service = { running: false, startable: true, exempt: false };

export const keepAliveModule: KeepAlive | null = {
  isRunning: async () => service.running,
  start: async () => (service.running = service.startable),
  async stop() {
    service.running = false;
    return true;
  },
  isBatteryOptimizationIgnored: async () => service.exempt,
  requestBatteryOptimization: async () => (service.exempt = true),
  async openAppSettings() {
    await openSystemSettings();
    return true;
  },
};

registerDevice('keepAlive', {
  state: () => ({ ...service }),
  set: (changes: Partial<typeof service>) => void Object.assign(service, changes),
});
