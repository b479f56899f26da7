export type AppStateName = 'active' | 'background' | 'inactive';
