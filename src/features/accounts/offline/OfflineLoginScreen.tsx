import { useState } from 'react';

import { AGREEMENTS } from '@/core/start/agreements';
import { dismissKeyboard } from '@/platform/keyboard';
import { Text } from '@/ui/basics/Text';
import { colors } from '@/ui/basics/theme';
import { Button } from '@/ui/controls/Button';
import { TextField } from '@/ui/controls/TextField';
import { CardDialog } from '@/ui/overlay/CardDialog';

import { AgreementDialog } from '../entry/AgreementDialog';
import { AgreementRow } from '../entry/AgreementRow';
import { EntryHint, EntryLink, EntryPage } from '../entry/EntryPage';
import { Notice } from '../entry/Notice';
import { useOfflineEntry } from './useOfflineEntry';

export function OfflineLoginScreen() {
  const entry = useOfflineEntry();
  const { phone, dialog } = entry;
  const openAgreement = () => entry.openDialog('agreement');

  return (
    <EntryPage
      hint="离线版本 · 数据本地存储"
      links={<EntryLink label="使用网络版本 →" onPress={entry.goNetwork} />}
    >
      <TextField value={phone} onChangeText={entry.setPhone} placeholder="请输入手机号" keypad="phone" />
      <AgreementRow
        title={AGREEMENTS.offline.title}
        isTicked={entry.hasAgreed}
        onTick={openAgreement}
        onOpen={openAgreement}
      />
      <Button label="登录" onPress={entry.handleLogin} />
      <EntryLink label="更换手机号" onPress={() => entry.openDialog('changePhone')} />
      <EntryHint>手机号即登录账号，请确认后使用。</EntryHint>

      {dialog === 'agreement' && (
        <AgreementDialog
          edition="offline"
          onAgree={entry.agree}
          refusal={{ label: '不同意', onPress: entry.disagree, isRequired: true }}
        />
      )}
      {dialog === 'name' && <RealNameDialog onSave={entry.handleSetUsername} onClose={entry.closeDialog} />}
      {dialog === 'changePhone' && (
        <ChangePhoneDialog
          isBusy={entry.isForgetting}
          onChange={entry.handleChangePhone}
          onClose={entry.closeDialog}
        />
      )}
    </EntryPage>
  );
}

interface RealNameDialogProps {
  onSave: (name: string) => Promise<void>;
  onClose: () => void;
}

function RealNameDialog({ onSave, onClose }: RealNameDialogProps) {
  const [name, setName] = useState('');
  return (
    <CardDialog
      title="设置实名"
      onClose={onClose}
      onOutside={dismissKeyboard}
      buttons={[{ label: '确认', onPress: () => onSave(name) }]}
    >
      <Text color={colors.textSecondary}>请输入您的真实姓名，用于客户记录显示</Text>
      <Notice tone="warning">重要：用户名一旦录入后将不可修改，请认真填写</Notice>
      <TextField
        value={name}
        onChangeText={setName}
        placeholder="请输入真实姓名（如：张三）"
        autoCapitalize="none"
        autoFocus
      />
    </CardDialog>
  );
}

const CONSEQUENCES = [
  '更换手机号将执行以下操作：',
  '• 清空所有客户数据',
  '• 清空所有打卡记录',
  '• 清空所有外呼记录',
  '• 清空所有油费记录',
  '• 清空拜访记录、账单、合同和草稿',
  '• 清空线索、行车记录和驾驶员',
  '• 清空提醒、预约和消息',
  '• 清空离线版的拍照记录',
  '• 退出当前登录 此操作不可恢复，请确认已备份重要数据！',
];

interface ChangePhoneDialogProps {
  isBusy: boolean;
  onChange: () => Promise<void>;
  onClose: () => void;
}

function ChangePhoneDialog({ isBusy, onChange, onClose }: ChangePhoneDialogProps) {
  return (
    <CardDialog
      title="更换手机号"
      locked={isBusy}
      onClose={onClose}
      buttons={[
        { label: '取消', disabled: isBusy, onPress: onClose },
        { label: '确认更换', tone: 'danger', onPress: onChange },
      ]}
    >
      <Notice tone="danger" title="重要警告">
        {CONSEQUENCES.join('\n')}
      </Notice>
    </CardDialog>
  );
}
