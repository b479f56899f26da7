/** The background service that prevents the system from ending the app, and the phone's related settings. */
export interface KeepAlive {
  /** True when the service runs. It can only be started while the app is in the foreground. */
  start(): Promise<boolean>;
  /** True when it has stopped. */
  stop(): Promise<boolean>;
  isRunning(): Promise<boolean>;
  isBatteryOptimizationIgnored(): Promise<boolean>;
  /** Shows the system's dialog and returns whether the app is exempt now. */
  requestBatteryOptimization(): Promise<boolean>;
  openAppSettings(): Promise<boolean>;
}
