export interface BiometricPrompt {
  promptMessage: string;
  cancelLabel?: string;
  fallbackLabel?: string;
  /** Without it the phone's lock-screen credential may stand in for the finger or face. */
  disableDeviceFallback?: boolean;
}

export interface Biometrics {
  hasHardware(): Promise<boolean>;
  /** There is hardware, and at least one finger or face is enrolled. */
  isAvailable(): Promise<boolean>;
  authenticate(prompt: BiometricPrompt): Promise<{ success: boolean; error?: string }>;
}
