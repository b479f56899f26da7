import type { Store } from '../base/store';
import { type Fields, isFields } from '../base/values';
import { badInput } from '../http/refusal';

interface Definition<Value> {
  initial: Value;
  /** Returns the value to keep, or null when it is of the wrong type. */
  accept(value: unknown, present: Value): Value | null;
}

const flag = (initial: boolean): Definition<boolean> => ({
  initial,
  accept: (value) => (typeof value === 'boolean' ? value : null),
});

const choice = <Value extends string | number>(...choices: [Value, ...Value[]]): Definition<Value> => ({
  initial: choices[0],
  accept: (value) => choices.find((one) => one === value) ?? null,
});

const days = (initial: number, max: number): Definition<number> => ({
  initial,
  accept: (value) =>
    Number.isInteger(value) && Number(value) >= 1 && Number(value) <= max ? Number(value) : null,
});

/**
 * Defines a setting that is an object. Its fields keep their types; those that aren't sent keep their value.
 */
const shape = <Value extends object>(initial: Value): Definition<Value> => ({
  initial,
  accept(value, present) {
    if (!isFields(value)) return null;
    const known = Object.entries(value).filter(([key]) => key in initial);
    const fits = known.every(([key, field]) => typeof field === typeof initial[key as keyof Value]);
    return fits ? { ...present, ...Object.fromEntries(known) } : null;
  },
});

/** Pages on which the floating filter is switched on or off, by page key. */
const pages: Definition<Record<string, boolean>> = {
  initial: {},
  accept: (value) =>
    isFields(value) && Object.values(value).every((shown) => typeof shown === 'boolean')
      ? (value as Record<string, boolean>)
      : null,
};

const MAX_DAYS = 3650;

const definitions = {
  photo_save_mode: choice('server', 'local'),
  upload_enabled: flag(true),
  upload_camera: flag(true),
  upload_site_photo: flag(true),
  upload_bill: flag(true),
  upload_contract: flag(true),
  photo_auto_clean_enabled: flag(true),
  photo_auto_clean_days: days(7, 365),
  map_scope: choice('all', 'team', 'own_group'),
  map_customer: choice('all', 'team', 'own_group'),
  map_lead: choice('all', 'team', 'own_group'),
  backend_user_access_enabled: flag(false),
  app_lock_enabled: flag(true),
  app_lock_timeout: choice(5, 10, 30),
  app_lock_require_on_open: flag(false),
  floating_filter_enabled: flag(true),
  floating_filter_scope: choice('all', 'self', 'own_group', 'team'),
  floating_filter_pages: pages,

  watermark_config: shape({
    appEnabled: false,
    showName: true,
    showPhone: true,
    phoneMask: 'masked',
    showDate: true,
    opacity: 0.1,
    fontSize: 13,
    rotate: -22,
    gapX: 220,
    gapY: 140,
    color: '#000000',
  }),
  export_enabled: flag(true),
  import_enabled: flag(true),
  export_customers: flag(true),
  export_leads: flag(true),
  import_customers: flag(true),
  import_leads: flag(true),
  export_jianyue: flag(true),
  visit_stats_export: flag(true),
  captcha: shape({ enabled: true, slider: true, puzzle: false, sms: false }),
  register_review: flag(false),
  fuel_delete_approval: flag(false),
  temp_route_scope: choice('own_group', 'self', 'team', 'all'),
  public_sea_protect_days: days(30, MAX_DAYS),
  maintenance: flag(false),
};

type Definitions = typeof definitions;
export type SettingKey = keyof Definitions;
export type SettingValue<Key extends SettingKey> = Definitions[Key]['initial'];

const isKey = (key: unknown): key is SettingKey => typeof key === 'string' && Object.hasOwn(definitions, key);

/** Server settings: only what differs from the initial value is stored. */
export class Settings {
  constructor(private readonly db: Store) {}

  get<Key extends SettingKey>(key: Key): SettingValue<Key> {
    const row = this.db.one<{ value: string }>('SELECT value FROM settings WHERE key = ?', key);
    return row ? (JSON.parse(row.value) as SettingValue<Key>) : definitions[key].initial;
  }

  /** Refuses unknown keys and values of the wrong type. */
  set(key: unknown, value: unknown): void {
    if (!isKey(key)) throw badInput('未知的设置项');
    const accepted = (definitions[key] as Definition<unknown>).accept(value, this.get(key));
    if (accepted === null) throw badInput('设置值无效');
    this.db.run('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', key, JSON.stringify(accepted));
  }

  /**
   * Returns the settings that the app reads at startup. Anyone can read them without signing in, so they must
   * not contain secrets.
   */
  open(): Fields {
    return {
      photos: { saveMode: this.get('photo_save_mode') },
      upload: {
        enabled: this.get('upload_enabled'),
        camera: this.get('upload_camera'),
        sitePhoto: this.get('upload_site_photo'),
        bill: this.get('upload_bill'),
        contract: this.get('upload_contract'),
      },
      photoAutoClean: {
        enabled: this.get('photo_auto_clean_enabled'),
        days: this.get('photo_auto_clean_days'),
      },
      map: { scope: this.get('map_scope'), customer: this.get('map_customer'), lead: this.get('map_lead') },
      backendAccess: { userEnabled: this.get('backend_user_access_enabled') },
      appLock: {
        enabled: this.get('app_lock_enabled'),
        timeoutMinutes: this.get('app_lock_timeout'),
        requireOnOpen: this.get('app_lock_require_on_open'),
      },
      floatingFilter: {
        enabled: this.get('floating_filter_enabled'),
        scope: this.get('floating_filter_scope'),
        pages: this.get('floating_filter_pages'),
      },
    };
  }
}
