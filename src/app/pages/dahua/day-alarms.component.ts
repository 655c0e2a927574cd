/*
 * Lists the alarms of one channel over a range of days, put together from the platform and
 * Firebase. A reading asks both at once and keeps their answers in one DayOfChannel, from which
 * the template gets its rows through listOf(). When the end of the list comes into sight,
 * readOlder() asks the platform for an earlier portion and replaces that value by a merged one.
 * Three flags keep the two ways of reading apart: whether people have scrolled on, whether an
 * older portion is under way, and whether it failed.
 */
import { Component, inject, input, signal, type OnInit } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { Gathered, load, valueOf } from '#core/reading/load';
import { FirebaseService } from '#core/records/firebase.service';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { EndOfListDirective } from '#ui/states/end-of-list.directive';
import { LoadFailedComponent } from '#ui/states/load-failed.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import type { DahuaAlarm, DahuaDevice } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { alarmsOf, lookOf, oldestOf, withOlder, type ChannelAlarm, type DahuaEventRecord, type DayOfChannel } from './channel-alarms.ts';
import { platformTimes, type DateRange } from './date-range.ts';

/** What a channel has noticed on some days: the platform knows one part, the backend another. */
@Component({
  selector: 'app-day-alarms',
  template: `
    <ng-container *appLoaded="day; let found">
      @let list = listOf(found);
      @if (!found.isComplete) {
        <div class="note is-warning" role="status">
          <ion-icon name="alert-circle" aria-hidden="true" /><span>{{ 'SOME_ALARMS_MISSING' | tp }}</span>
        </div>
      }
      @if (list.length) {
        <ion-card>
          @for (alarm of list; track $index) {
            @let look = lookOf(alarm.type);
            <ion-item>
              <span slot="start" class="row-icon" [class]="look?.state"><ion-icon [name]="look?.icon ?? 'warning'" aria-hidden="true" /></span>
              <ion-label>
                <h3>{{ look ? (look.text | tp) : tp.word(alarm.type) || ('UNKNOWN' | tp) }}</h3>
                <p>{{ nameAndTime(alarm) }}</p>
              </ion-label>
            </ion-item>
          }
        </ion-card>
        @if (hasFailed()) {
          <app-load-failed inCard (retry)="readOlder()" />
        } @else if (found.hasOlder) {
          <div class="blank" [appEndOfList]="found" (reached)="readOlder()">
            <ion-spinner name="crescent" color="secondary" [attr.aria-label]="'PLEASE_WAIT' | tp" />
          </div>
        }
      } @else if (found.isComplete) {
        <div class="blank"><ion-icon name="checkmark-done-outline" aria-hidden="true" />{{ 'DAHUA_NO_ALARMS' | tp }}</div>
      }
    </ng-container>
  `,
  styles: '.note { margin: 12px 16px }',
  imports: [EndOfListDirective, IonCard, IonIcon, IonItem, IonLabel, IonSpinner, LoadFailedComponent, LoadedDirective, TranslatePipe],
})
export class DayAlarmsComponent implements OnInit {
  private readonly devices = inject(DahuaDevicesService);
  private readonly firebase = inject(FirebaseService);
  private readonly logger = inject(LoggerService);
  protected readonly tp = inject(TranslatePipe);

  readonly device = input.required<DahuaDevice>();
  readonly channelId = input.required<string>();
  readonly range = input.required<DateRange>();

  protected readonly lookOf = lookOf;
  /** Not renewed by itself once people have scrolled far: they would be thrown back to the top. */
  protected readonly day = load(() => this.read(), { renews: () => !this.hasScrolled });
  /** Older alarms couldn't be read. */
  protected readonly hasFailed = signal(false);
  /**
   * Set by readOlder() and cleared by read(), so a reload by hand lets the list renew itself
   * again.
   */
  private hasScrolled = false;
  /**
   * Keeps a second report of the list's end from asking for the same portion twice.
   */
  private isReadingOlder = false;
  readonly reload = (): Promise<void> => this.day.run();

  ngOnInit(): void {
    // Required inputs can't be read before this point, and the reading needs device, channel and
    // range.
    void this.reload();
  }

  /** Reads both sources. One of them is enough to show something. */
  private async read(): Promise<Gathered<DayOfChannel>> {
    this.hasScrolled = false;
    this.hasFailed.set(false);
    // With allSettled, the failure of one source doesn't throw away the answer of the other.
    const [platform, backend] = await Promise.allSettled([
      this.ask(...platformTimes(this.range())),
      this.firebase.getDahuaDeviceAlarms<DahuaEventRecord>(this.device().deviceId),
    ]);
    const failures = [platform, backend].flatMap(result => (result.status === 'rejected' ? [result.reason as unknown] : []));
    // Two failures fail the whole reading, with the platform's error. A single one is logged and
    // makes isComplete false, which shows the note about missing alarms.
    if (failures.length > 1) throw failures[0];
    for (const failure of failures) void this.logger.handleError(failure);
    // The platform's answer is itself a Gathered that may carry a failure beside what was found;
    // it is passed on in the result.
    const { found: alarms, failure } = platform.status === 'fulfilled' ? platform.value : new Gathered([]);
    const events = backend.status === 'fulfilled' ? backend.value : [];
    // The first portion doesn't tell whether more will follow, so older alarms are assumed as soon
    // as there is an oldest one to go on from.
    return new Gathered({ alarms, events, hasOlder: !!oldestOf(alarms), isComplete: !failures.length }, failure);
  }

  private async ask(begin: string, end: string): Promise<Gathered<DahuaAlarm[]>> {
    return (await this.devices.ask(sdk => sdk.getAlarmMessage(this.device().deviceId, this.channelId(), begin, end, null, null))).alarms;
  }

  /** The platform gives some alarms at a time: so it is asked for those up to the oldest that is shown. */
  protected async readOlder(): Promise<void> {
    // Kept to recognise, after the wait, whether the list is still the one that was asked about.
    const before = valueOf(this.day);
    if (!before?.hasOlder || this.isReadingOlder || this.day.isReading()) return;
    this.isReadingOlder = true;
    this.hasFailed.set(false);
    try {
      // The start of the range stays, and the end moves back to the oldest alarm shown. On a first
      // portion hasOlder is set just when oldestOf() finds something, which the "!" relies on.
      const { found } = await this.ask(platformTimes(this.range())[0], oldestOf(before.alarms)!);
      // Compared by identity: a portion asked for an earlier reading must not be merged into a
      // newer one. The finally block still releases the flag.
      if (this.day.isReading() || valueOf(this.day) !== before) return; // it was read anew
      const now = withOlder(before, found);
      // Once set it stays so until the next full reading. If this portion was the last, it isn't
      // set here, and a short list goes on renewing itself.
      this.hasScrolled ||= now.hasOlder;
      this.day.update(() => now);
    } catch (error) {
      void this.logger.handleError(error);
      // The alarms already shown stay; the template puts a retry in place of the spinner, and that
      // calls readOlder() again.
      this.hasFailed.set(true);
    } finally {
      this.isReadingOlder = false;
    }
  }

  protected listOf(day: DayOfChannel): ChannelAlarm[] {
    // The backend was asked by device alone, without days, so the range is needed here to leave
    // out events of other days.
    return alarmsOf(this.range(), day);
  }

  protected nameAndTime({ name, localDate }: ChannelAlarm): string {
    // On a single day the date would be the same in each row: "2026-03-29 08:00:00" is cut to
    // "08:00:00". Over several days the whole text stays.
    const isOneDay = this.range().startDate.toDateString() === this.range().endDate.toDateString();
    // Without a name the time stands alone, with no separator before it.
    return [name, isOneDay ? localDate.slice(11) : localDate].filter(Boolean).join(' · ');
  }
}
