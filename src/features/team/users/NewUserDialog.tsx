import { useState } from 'react';
import { View } from 'react-native';

import { isSuperAdministrator } from '@/core/session/roles';
import { dismissKeyboard } from '@/platform/keyboard';
import { CardDialog, ChipRow, FieldLabel, PasswordInput, TextField } from '@/ui';

import { useSending } from '../parts/useSending';
import { createUser, type NewUser, roleOptions } from './userChanges';

interface NewUserDialogProps {
  viewerRole?: string;
  onCreated: () => void;
  onClose: () => void;
}

export function NewUserDialog({ viewerRole, onCreated, onClose }: NewUserDialogProps) {
  const [user, setUser] = useState<NewUser>({ phone: '', password: '', realName: '', role: 'user' });
  const set = (field: keyof NewUser) => (value: string) => setUser((typed) => ({ ...typed, [field]: value }));
  const create = useSending('创建', '创建中…', async () => (await createUser(user)) && onCreated());
  const roles = roleOptions(
    isSuperAdministrator(viewerRole) ? ['user', 'team_admin', 'admin'] : ['user', 'team_admin'],
  );
  return (
    <CardDialog
      title="新建用户"
      onClose={onClose}
      onOutside={dismissKeyboard}
      buttons={[{ label: '取消', onPress: onClose }, create]}
    >
      <TextField
        placeholder="手机号（11 位）"
        keypad="integer"
        value={user.phone}
        onChangeText={set('phone')}
      />
      <PasswordInput
        placeholder="初始密码（至少8位，含字母+数字）"
        value={user.password}
        onChangeText={set('password')}
      />
      <TextField
        placeholder="实名（登录用户名，可选）"
        value={user.realName}
        onChangeText={set('realName')}
      />
      <View>
        <FieldLabel label="角色" />
        <ChipRow options={roles} value={user.role} onChange={set('role')} />
      </View>
    </CardDialog>
  );
}
