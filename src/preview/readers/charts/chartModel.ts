/** A chart as the reader gives it and the layout takes it. Colours are "#rrggbb". */
export const MAX_CHARTS = 20;
export const MAX_SERIES = 12;
export const MAX_POINTS = 120;

export interface ChartSeries {
  name: string;
  /** "dot" is a scatter series. */
  kind: 'bar' | 'line' | 'area' | 'pie' | 'dot';
  /** One for each label; null where the file has no usable value. */
  values: (number | null)[];
  color?: string;
  percent?: boolean;
  /** The x values of a scatter series. */
  across?: (number | null)[];
  /** The series is measured on the secondary value axis. */
  second?: boolean;
}

export interface ChartModel {
  labels: string[];
  series: ChartSeries[];
  /** Six colours, for series without their own and for pie slices. */
  palette: readonly string[];
  title?: string;
  /** Bars run horizontally. */
  flat?: boolean;
  stacked?: boolean;
  /** Stacked to 100 per cent. */
  full?: boolean;
  /** The pie is a doughnut. */
  hole?: boolean;
  /** Series or points were left out. */
  cut?: boolean;
}
