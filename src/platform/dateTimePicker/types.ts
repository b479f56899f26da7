export interface TimeChoice {
  value: Date;
  /** Closes the open dialog, which then returns null. */
  signal?: AbortSignal;
}

export interface DateChoice extends TimeChoice {
  minimum?: Date;
  maximum?: Date;
}
