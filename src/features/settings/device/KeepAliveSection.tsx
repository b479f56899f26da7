import { useState } from 'react';

import {
  isBatteryOptimizationIgnored,
  isKeepAliveEnabled,
  isKeepAliveRunning,
  isKeepAliveSupported,
  openKeepAliveAppSettings,
  requestBatteryOptimization,
  setKeepAliveEnabled,
  syncService,
} from '@/core/guards/keepAlive';
import { checkPermission } from '@/platform/permissions';
import { Button, hues, Row, Section, showToast, SwitchRow } from '@/ui';

import { InfoRow } from '../InfoRow';
import { useStoredSwitch } from '../switches/useStoredSwitch';
import { useEachFocus } from '../useEachFocus';

const GOOD = hues.success.bright;
const DOUBTFUL = hues.warning.bright;

/**
 * Starts or stops the service as the settings require, and returns the result. It doesn't run without the
 * location permission.
 */
async function settleService(): Promise<{ isRunning: boolean; mayLocate: boolean }> {
  await syncService().catch(() => undefined);
  const [isRunning, mayLocate] = await Promise.all([isKeepAliveRunning(), checkPermission('location')]);
  return { isRunning, mayLocate };
}

export function KeepAliveSection() {
  const keepAlive = useStoredSwitch({ read: isKeepAliveEnabled, write: setKeepAliveEnabled });
  const [service, setService] = useState({ isRunning: false, mayLocate: true });
  const [isExempt, setExempt] = useState(false);

  useEachFocus(async (isStill) => {
    const [settled, exempt] = await Promise.all([settleService(), isBatteryOptimizationIgnored()]);
    if (!isStill()) return;
    setService(settled);
    setExempt(exempt);
  });

  if (!isKeepAliveSupported()) return null;

  const flip = async (isOn: boolean) => {
    const isStored = await keepAlive.onChange(isOn);
    const settled = await settleService();
    setService(settled);
    if (!isStored) return;
    const text = settled.mayLocate ? undefined : '请先允许定位权限';
    if (!isOn) showToast({ kind: 'success', title: '已关闭后台保活' });
    else if (!settled.isRunning) showToast({ kind: 'error', title: '后台保活启动失败', text });
  };
  const askForExemption = async () => {
    await requestBatteryOptimization();
    const exempt = await isBatteryOptimizationIgnored();
    setExempt(exempt);
    if (exempt) showToast({ kind: 'success', title: '已加入电池优化白名单' });
    else showToast({ kind: 'info', title: '请在系统弹窗中允许' });
  };

  return (
    <Section title="后台保活" icon="heart-pulse" collapsible>
      <SwitchRow
        title="保持后台运行"
        hint="开启后 App 退到后台也不会被系统快速回收，返回时立即可用"
        value={keepAlive.value}
        onChange={flip}
      >
        {service.isRunning ? (
          <InfoRow
            icon="circle-check"
            iconColor={GOOD}
            title="正在后台运行"
            hint="已开启后台保活：运行期间通知栏会常驻一条提示"
          />
        ) : (
          <InfoRow
            icon="circle-info"
            iconColor={DOUBTFUL}
            title="未在运行"
            hint={
              service.mayLocate
                ? '当前未运行，返回桌面较久后可能被系统回收'
                : '需要定位权限，请在系统设置中允许'
            }
          />
        )}
      </SwitchRow>
      <InfoRow
        icon="battery-three-quarters"
        iconColor={isExempt ? GOOD : DOUBTFUL}
        title="电池优化白名单"
        hint={
          isExempt
            ? '已加入白名单，系统不会因省电强杀本应用'
            : '未加入白名单：小米/华为/OPPO/vivo 等会因省电策略在后台强杀，建议一键申请'
        }
        right={!isExempt && <Button label="去开启" kind="soft" small onPress={askForExemption} />}
      />
      <Row
        icon="gear"
        label="系统设置"
        hint="手动开启「自启动 / 后台运行 / 省电策略」等系统选项"
        onPress={openKeepAliveAppSettings}
      />
    </Section>
  );
}
