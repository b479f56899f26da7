export interface BiometricPrompt {
  promptMessage: string;
  cancelLabel?: string;
  fallbackLabel?: string;
  /** If not set, the user may also use the phone's PIN, pattern or password. */
  disableDeviceFallback?: boolean;
}

export interface Biometrics {
  hasHardware(): Promise<boolean>;
  /** Returns whether there is a sensor, and at least one finger or face is enrolled. */
  isAvailable(): Promise<boolean>;
  authenticate(prompt: BiometricPrompt): Promise<{ success: boolean; error?: string }>;
}
