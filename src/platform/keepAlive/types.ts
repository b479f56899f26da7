/** The background service that prevents the system from ending the app, and the phone's related settings. */
export interface KeepAlive {
  /** Returns whether the service is running. It can only be started while the app is in the foreground. */
  start(): Promise<boolean>;
  /** Returns whether the service has stopped. */
  stop(): Promise<boolean>;
  isRunning(): Promise<boolean>;
  isBatteryOptimizationIgnored(): Promise<boolean>;
  /** Shows the system's dialog and returns whether the app is exempt now. */
  requestBatteryOptimization(): Promise<boolean>;
  openAppSettings(): Promise<boolean>;
}
