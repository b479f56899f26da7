import { hashPasswordNow } from '../accounts/passwords';
import type { Role, ViewScope } from '../accounts/users';
import type { Company } from '../base/company';
import { ago } from './moments';

export const DEFAULT_PASSWORD = 'Dianli2026x';

/** Phone numbers of the demo accounts. */
export const people = {
  superAdmin: '13900000001',
  admin: '13900000002',
  kashgarOwner: '13900000003',
  kashgarAdmin: '13900000004',
  /** The salesperson that most tests use. */
  wangLei: '13900000005',
  /** A salesperson who sees only her own records and may neither export nor delete. */
  liNa: '13900000006',
  chenGang: '13900000007',
  aksuOwner: '13900000008',
  sunTao: '13900000009',
  wuJing: '13900000010',
  /** A user with neither a real name nor a team. */
  newcomer: '13900000011',
  mustChangePassword: '13900000012',
  disabled: '13900000013',
  boundToDevice: '13900000014',
  /** A user who may sign in around Kashgar only. */
  boundToArea: '13900000015',
  waitingForReview: '13900000016',
} as const;

export const teams = { kashgar: 'team-kashgar', aksu: 'team-aksu' } as const;
export const groups = {
  city: 'group-kashgar-city',
  county: 'group-kashgar-county',
  aksuOne: 'group-aksu-1',
  aksuTwo: 'group-aksu-2',
} as const;

const { kashgar, aksu } = teams;
const { city, county, aksuOne, aksuTwo } = groups;

type Row = [
  phone: string,
  name: string | null,
  role: Role,
  team: string | null,
  group: string | null,
  scope: ViewScope,
  rights: 'export delete' | 'export' | '',
  more?: Record<string, unknown>,
];

const rows: Row[] = [
  [people.superAdmin, '周建国', 'super_admin', null, null, 'all', 'export delete'],
  [people.admin, '林晓燕', 'admin', kashgar, null, 'all', 'export delete'],
  [people.kashgarOwner, '马志强', 'team_owner', kashgar, null, 'team', 'export delete'],
  [people.kashgarAdmin, '古丽娜', 'team_admin', kashgar, city, 'team', 'export'],
  [people.wangLei, '王磊', 'user', kashgar, city, 'group', 'export delete'],
  [people.liNa, '李娜', 'user', kashgar, city, 'self', ''],
  [people.chenGang, '陈刚', 'user', kashgar, county, 'team', 'export'],
  [people.aksuOwner, '赵敏', 'team_owner', aksu, null, 'team', 'export delete'],
  [people.sunTao, '孙涛', 'user', aksu, aksuOne, 'group', ''],
  [people.wuJing, '吴静', 'user', aksu, aksuTwo, 'all', ''],
  [people.newcomer, null, 'user', null, null, 'self', ''],
  [people.mustChangePassword, '何平', 'user', aksu, aksuOne, 'self', '', { must_change_password: true }],
  [people.disabled, '郑强', 'user', kashgar, null, 'self', '', { status: 'disabled' }],
  [people.boundToDevice, '冯雪', 'user', kashgar, null, 'self', '', { bound_device: 'another-device' }],
  [
    people.boundToArea,
    '高远',
    'user',
    kashgar,
    null,
    'self',
    '',
    { allowed_area: { lng: 75.99, lat: 39.47, radiusKm: 60 } },
  ],
  [
    people.waitingForReview,
    '许晴',
    'user',
    null,
    null,
    'self',
    '',
    { status: 'disabled', pending_review: true },
  ],
];

/** One hash for everybody and every database of this process: hashing is slow on purpose. */
const hashes = new Map<string, string>();
function hashOnce(password: string): string {
  const hash = hashes.get(password) ?? hashPasswordNow(password);
  hashes.set(password, hash);
  return hash;
}

export function seedPeople({ db, time, env }: Company): void {
  const joined = ago(time, 120, '09:00');
  const hash = hashOnce(env.SEED_PASSWORD || DEFAULT_PASSWORD);

  for (const [id, name, description, owner] of [
    [kashgar, '喀什团队', '喀什地区各县市', people.kashgarOwner],
    [aksu, '阿克苏团队', '阿克苏地区各县市', people.aksuOwner],
  ]) {
    db.insert('teams', { id, name, description, owner_user_id: owner, created_at: joined });
  }
  for (const [id, team, name, description] of [
    [city, kashgar, '城区组', '喀什市及疏附、疏勒两县'],
    [county, kashgar, '县域组', '莎车、叶城等南部各县'],
    [aksuOne, aksu, '一组', '阿克苏市、温宿县'],
    [aksuTwo, aksu, '二组', '库车市及东部各县'],
  ]) {
    db.insert('team_groups', { id, team_id: team, name, description, created_at: joined });
  }
  for (const [phone, name, role, team, group, scope, rights, more] of rows) {
    db.insert('users', {
      id: phone,
      display_name: name,
      real_name: name,
      role,
      view_scope: scope,
      can_export: rights.includes('export'),
      can_delete: rights.includes('delete'),
      team_id: team,
      group_id: group,
      password_hashes: [hash],
      created_at: joined,
      ...more,
    });
  }
}
