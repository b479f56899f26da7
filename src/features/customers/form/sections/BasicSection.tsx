import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { RegionPicker } from '@/core/fields/RegionPicker';
import { spotOf } from '@/features/maps';
import { MapPicker } from '@/features/maps/views';
import { BUSINESS_TYPE_OPTIONS } from '@/records/vocabulary/vocabularies';
import { Button, colors, PickerField, space, Text, useAlert } from '@/ui';

import { CUSTOM_REGION } from '../customerFormState';
import { useField, useFormFields, useProblem } from '../FormContext';
import { regionFromPicker, typedAddress } from '../formRules';
import { FieldPlace, FormChoice, FormSection, FormText } from './formParts';
import { locate, takePickedPlace } from './placeAndPhotos';
import { SitePhotosField } from './SitePhotosField';

export function BasicSection({ photoFallback }: { photoFallback?: string }) {
  const fields = useFormFields();
  const copyName = () => {
    const companyName = fields.current().shopSignName.trim();
    if (companyName) fields.change({ companyName });
  };
  return (
    <FormSection title="基本信息" icon="building">
      <FormText
        name="shopSignName"
        next="companyName"
        label="门头对外名称"
        required
        placeholder="如：某某餐厅"
        right={<Button label="填入全称" kind="text" small onPress={copyName} />}
      />
      <FormText name="companyName" label="工商营业执照全称" placeholder="如：某某有限公司" />
      <FormChoice
        name="businessType"
        label="经营类型"
        required
        options={BUSINESS_TYPE_OPTIONS}
        placeholder="请选择经营类型"
      />
      <RegionField />
      <AddressField />
      <SitePhotosField fallback={photoFallback} />
    </FormSection>
  );
}

function RegionField() {
  const fields = useFormFields();
  const region = useField('region');
  const custom = useField('customRegion');
  const error = useProblem('region');
  const [isOpen, setOpen] = useState(false);
  const isCustom = region === CUSTOM_REGION;
  const text = isCustom ? custom.trim() || '自定义地区' : region;
  return (
    <FieldPlace name="region">
      <PickerField
        label="所属地区"
        required
        icon="location-dot"
        text={text}
        placeholder="点击选择地区 / 县市区"
        marked={isCustom ? custom.trim() !== '' : region !== ''}
        error={error}
        onPress={() => setOpen(true)}
      />
      <RegionPicker
        visible={isOpen}
        value={isCustom ? custom : region}
        allowClear
        clearLabel="不限地区"
        onConfirm={(picked) => fields.change(regionFromPicker(picked))}
        onClose={() => setOpen(false)}
      />
    </FieldPlace>
  );
}

function AddressField() {
  const fields = useFormFields();
  const alert = useAlert();
  const [isPicking, setPicking] = useState(false);
  return (
    <View style={styles.address}>
      <FormText
        name="address"
        enter={(text, form) => typedAddress(form, text)}
        label="详细地址"
        required
        placeholder="请输入详细地址"
        lines={2}
        submitBehavior="blurAndSubmit"
      />
      <View style={styles.places}>
        <Button
          label="当前位置"
          icon="location-crosshairs"
          tone="success"
          kind="soft"
          small
          grow
          onPress={() => locate(fields, alert)}
        />
        <Button
          label="地图选点"
          icon="map-location-dot"
          kind="soft"
          small
          grow
          onPress={() => setPicking(true)}
        />
      </View>
      <Text variant="small" color={colors.textMuted}>
        绿色按钮：获取当前位置 | 蓝色按钮：地图选点
      </Text>
      {isPicking && (
        <MapPicker
          start={spotOf(fields.current())}
          onPick={(place) => takePickedPlace(fields, place)}
          onClose={() => setPicking(false)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  address: { gap: space.s },
  places: { flexDirection: 'row', gap: space.s },
});
