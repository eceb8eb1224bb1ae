/*
 * Draws numbers on a canvas with Chart.js and offers the legend as data for the template, the
 * library's own being turned off. An effect starts a new drawing whenever the type, the numbers or
 * the labels change. Drawing waits for the library and for the labels, so drawings can overlap; a
 * running number lets only the latest one touch the canvas, the chart and the legend.
 */
import { Component, ElementRef, OnDestroy, computed, effect, input, signal, viewChild } from '@angular/core';
import type { Chart, ChartType } from 'chart.js';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { CoreTextUtils } from '@/singletons/companions';

interface CoreChartLegendItem {
  text: string;
  fillStyle: string;
}

/** Far from each other also for those who see fewer colours, and clear on light and dark ground. */
const COLOURS = ['#4477aa', '#ee6677', '#228833', '#ccbb44', '#66ccee', '#aa3377', '#ee8833', '#9988dd', '#999999'];

/** Numbers as a chart, with its legend below. */
@Component({
  selector: 'core-chart',
  imports: [IonIcon, IonItem, IonLabel, IonList],
  templateUrl: 'chart.html',
  styleUrl: 'chart.css',
})
export class CoreChartComponent implements OnDestroy {
  readonly type = input.required<string>();
  readonly data = input.required<number[]>();
  readonly labels = input<string[]>([]);
  readonly height = input<number | string>(300);
  // Where the labels were written.
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();
  readonly wsNotFiltered = input<boolean>();

  /** Of nothing there is nothing to draw. */
  protected readonly hasValues = computed(() => this.data().some((value) => value !== 0));
  protected readonly legendItems = signal<CoreChartLegendItem[]>([]);
  /**
   * `draw` reads it without asking `hasValues`, and reading throws while the template holds no
   * such canvas.
   */
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private chart?: Chart;
  /**
   * Number of the latest drawing, or -1 once the component is gone.
   */
  private drawing = 0;

  constructor() {
    // The inputs are read here, before any waiting: signals read after an `await` would not be
    // tracked by the effect.
    effect(() => void this.draw(this.type() as ChartType, this.data(), this.labels()));
  }

  ngOnDestroy(): void {
    // Drawings count from 1, so one that is still waiting finds another number and stops.
    this.drawing = -1;
    this.chart?.destroy();
  }

  private async draw(type: ChartType, data: number[], siteLabels: string[]): Promise<void> {
    const drawing = ++this.drawing;
    const { default: ChartClass } = await import('chart.js/auto');
    // The drawing shows no markup.
    const labels = await Promise.all(siteLabels.map((label) => CoreTextUtils.instance.formatText(label, true, true)));
    // If the data changes while drawing 1 waits, drawing 2 raises the number, and 1 ends here even
    // if it finishes last.
    if (drawing !== this.drawing) {
      return;
    }

    // A canvas shows text as it is: `&amp;` would appear letter by letter.
    const plainLabels = labels.map((label) => CoreTextUtils.instance.decodeHTMLEntities(label));
    // The colours repeat after nine values: the tenth, at index 9, gets the first again.
    const backgroundColor = data.map((_, index) => COLOURS[index % COLOURS.length]);
    const round = type === 'pie' || type === 'doughnut' || type === 'polarArea';
    // As the texts around it, on light and dark ground.
    const { color } = getComputedStyle(this.canvas().nativeElement);
    // Chart.js refuses a canvas that another chart still uses.
    this.chart?.destroy();
    this.chart = new ChartClass(this.canvas().nativeElement, {
      type,
      data: { labels: plainLabels, datasets: [{ data, backgroundColor, borderWidth: round ? 1 : 0 }] },
      options: {
        maintainAspectRatio: false,
        animation: matchMedia('(prefers-reduced-motion: reduce)').matches ? false : { duration: 400 },
        plugins: { legend: { display: false } },
        ...(!round && {
          scales: {
            x: { ticks: { color } },
            // Half a person isn't counted.
            y: { ticks: { color, precision: data.every(Number.isInteger) ? 0 : undefined } },
          },
        }),
      },
    });
    this.legendItems.set(plainLabels.map((text, index) => ({ text, fillStyle: backgroundColor[index] })));
  }
}
