import {
  getShowAddButton,
  getShowCameraButton,
  getShowFilterButton,
  setShowAddButton,
  setShowCameraButton,
  setShowFilterButton,
} from '@/features/photos';
import { Section, SwitchRow } from '@/ui';

import { useStoredSwitch } from './useStoredSwitch';

/** Which floating buttons the customer list shows. */
export function ButtonSection() {
  const add = useStoredSwitch({ read: getShowAddButton, write: setShowAddButton });
  const filter = useStoredSwitch({ read: getShowFilterButton, write: setShowFilterButton });
  const camera = useStoredSwitch({ read: getShowCameraButton, write: setShowCameraButton });
  return (
    <Section title="悬浮按钮设置" icon="circle-plus" collapsible>
      <SwitchRow title="显示新建客户按钮" hint="客户列表页面的蓝色新建按钮" {...add} />
      <SwitchRow title="显示录入人筛选按钮" hint="客户列表页面的筛选悬浮按钮" {...filter} />
      <SwitchRow title="显示拍照按钮" hint="客户列表页面的绿色拍照按钮" {...camera} />
    </Section>
  );
}
