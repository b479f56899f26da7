import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { mayManageUsers, rolesUpTo, STATUS_LABELS } from '@/core/session/roles';
import { CycleChip, EmptyState, SearchBox, useScreenFocus } from '@/ui';

import { PagedList } from '../backend/lists';
import { address, type AdminUserItem, USERS } from '../backend/records';
import { useViewer } from '../backend/useViewer';
import { ListScreen } from '../parts/ListScreen';
import { Line, TopBar } from '../parts/pieces';
import { NewUserDialog } from './NewUserDialog';
import { isOwnAccount, roleOptions, toggleStatus } from './userChanges';
import { UserRow } from './UserRow';

const PAGE_SIZE = 20;
const STATUSES = Object.entries({ '': '全部状态', ...STATUS_LABELS.list }).map(([value, label]) => ({
  value,
  label,
}));

export function NetworkUsersScreen() {
  const router = useSafeRouter();
  const back = useNetBack();
  const viewer = useViewer();
  const [users] = useState(() => new PagedList<AdminUserItem>(USERS, PAGE_SIZE));
  const { items, page, pages } = useWatched(users);
  const [keyword, setKeyword] = useState('');
  const [role, setRole] = useState('');
  const [status, setStatus] = useState('');
  const [isCreating, setCreating] = useState(false);
  const isFocused = useScreenFocus();
  useEffect(() => {
    if (isFocused) void users.filter({ keyword, role, status });
  }, [isFocused, users, keyword, role, status]);

  const isManager = mayManageUsers(viewer?.role);
  const roles = [{ value: '', label: '全部角色' }, ...roleOptions(rolesUpTo(viewer?.role))];
  const open = ({ id }: AdminUserItem) =>
    router.push(address`/network/user-edit?id=${id}&from=/network/users`);
  const toggle = (user: AdminUserItem) => toggleStatus(user, viewer, () => users.load());
  const showCreated = () => {
    setCreating(false);
    void users.load(1);
  };
  // The user may have been created although the answer was lost.
  const giveUp = () => {
    setCreating(false);
    void users.load();
  };

  return (
    <ListScreen
      header={{
        title: '用户管理',
        onBack: back,
        actions: [{ label: '新建', onPress: () => setCreating(true) }],
      }}
      top={
        <TopBar>
          <SearchBox value={keyword} onChange={setKeyword} placeholder="手机号 / 昵称" />
          <Line>
            <CycleChip options={roles} value={role} onChange={setRole} />
            <CycleChip options={STATUSES} value={status} onChange={setStatus} />
          </Line>
        </TopBar>
      }
      items={items}
      card={(user) => (
        <UserRow
          user={user}
          showsRights={isManager}
          onOpen={open}
          onToggle={isManager && !isOwnAccount(viewer, user.id) ? toggle : undefined}
        />
      )}
      source={users}
      empty={<EmptyState icon="users" title="暂无用户" />}
      paging={{ page, pages, onGo: users.load }}
    >
      {isCreating && <NewUserDialog viewerRole={viewer?.role} onCreated={showCreated} onClose={giveUp} />}
    </ListScreen>
  );
}
