import type { TextKey } from '#core/texts/translate.service';

export type TimeUnit = 'hour' | 'day' | 'week' | 'month';

export interface ChartInterval {
  /** The cloud's word for it. */
  label: string;
  count?: number;
  name: TextKey;
  unit: TimeUnit;
}

/** The spans of time that a vendor's cloud draws, and the one that is shown at first. */
export const INTERVALS: Record<'crow' | 'tyco', { all: readonly ChartInterval[]; usual: string }> = {
  crow: {
    all: [
      { label: '1hour', name: 'HOUR', unit: 'hour' },
      { label: '4hour', count: 4, name: 'HOUR', unit: 'hour' },
      { label: '1day', name: 'DAY', unit: 'day' },
      { label: '1week', name: 'WEEK', unit: 'week' },
      { label: '1month', name: 'MONTH', unit: 'month' },
    ],
    usual: '1day',
  },
  tyco: {
    all: [
      { label: '1', count: 1, name: 'DAY', unit: 'day' },
      { label: '7', count: 7, name: 'DAY', unit: 'week' },
      { label: '30', count: 30, name: 'DAY', unit: 'month' },
      { label: '90', count: 90, name: 'DAY', unit: 'month' },
    ],
    usual: '1',
  },
};
