/** The background service that keeps the system from ending the app, and what the phone's settings do to it. */
export interface KeepAlive {
  /** True when the service runs. It can only be started while the app is in the foreground. */
  start(): Promise<boolean>;
  /** True when it has stopped. */
  stop(): Promise<boolean>;
  isRunning(): Promise<boolean>;
  isBatteryOptimizationIgnored(): Promise<boolean>;
  /** Shows the system's question and answers whether the app is exempt now. */
  requestBatteryOptimization(): Promise<boolean>;
  openAppSettings(): Promise<boolean>;
}
