export interface TimeChoice {
  value: Date;
  /** Takes the open dialog away; it then answers null. */
  signal?: AbortSignal;
}

export interface DateChoice extends TimeChoice {
  minimum?: Date;
  maximum?: Date;
}
