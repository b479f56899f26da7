/** A position in WGS-84; the accuracy in metres. */
export interface Fix {
  latitude: number;
  longitude: number;
  accuracy: number;
}

export interface FixRequest {
  /** Milliseconds after which the best position heard so far is the answer. */
  timeout: number;
  enableHighAccuracy: boolean;
  /** Accuracy in metres that is enough to stop waiting; 0 for any. */
  minAccuracy: number;
  /** Asks for a fresh reading instead of a position that the phone already holds. */
  forceRefresh: boolean;
}

export interface NativeLocation {
  /** Rejects when nothing was heard in time. */
  getCurrentPosition(request: FixRequest): Promise<Fix>;
}
