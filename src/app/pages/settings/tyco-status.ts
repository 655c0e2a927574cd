import { either, type StatusRow } from '#ui/states/status-row';

/** What a PowerManage server tells of a panel, with its record in the back office. */
export interface ServerStatus {
  /** The server speaks a version above 4, and tells other things. */
  isNew: boolean;
  manufacturer?: string | null | undefined;
  model?: string | null | undefined;
  serial?: string | null | undefined;
  server: string;
  versions: string;
  /** Missing where there are no partitions, and as long as nobody knows. */
  max_partitions?: number | null | undefined;
  enabled_partition_mode?: boolean | null | undefined;
  alarm_amount?: number | null | undefined;
  alert_amount?: number | null | undefined;
  camera_amount?: number | null | undefined;
  trouble_amount?: number | null | undefined;
}

type Row = StatusRow<ServerStatus>;

const plain: Row['status'] = value => ({ text: String(value ?? '') });
const isOld = ({ isNew }: ServerStatus) => !isNew;
const counted = (key: string, label: Row['label'], icon: Row['icon']): Row => ({ key, when: isOld, label, icon, status: plain });

export const SERVER_STATUS: readonly Row[] = [
  { key: 'manufacturer', when: ({ isNew }) => isNew, label: 'MANUFACTURER', icon: 'business-outline', status: plain },
  { key: 'model', label: 'MODEL', icon: 'hardware-chip-outline', status: model => ({ text: String(model ?? '').toUpperCase() }) },
  { key: 'serial', label: 'SERIAL', icon: 'barcode-outline', status: plain },
  { key: 'server', label: 'SERVER', icon: 'server-outline', status: plain },
  { key: 'versions', label: 'SERVER_VERSION', icon: 'layers-outline', status: plain },
  { key: 'max_partitions', when: ({ max_partitions: max }) => typeof max === 'number', label: 'MAX_PARTITIONS', icon: 'grid-outline', status: plain },
  { key: 'enabled_partition_mode', when: isOld, label: 'PARTITION_MODE', icon: 'grid-outline', status: either('ENABLED', 'DISABLED') },
  counted('alarm_amount', 'ALARMS', 'alert-circle-outline'),
  counted('alert_amount', 'ALERTS', 'notifications-outline'),
  counted('camera_amount', 'CAMERAS', 'camera-outline'),
  counted('trouble_amount', 'TROUBLES', 'warning-outline'),
];
