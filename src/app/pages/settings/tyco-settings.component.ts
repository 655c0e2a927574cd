import { Component, inject, type OnInit } from '@angular/core';
import { IonAccordion } from '@ionic/angular/ion-accordion';
import { IonAccordionGroup } from '@ionic/angular/ion-accordion-group';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import * as z from 'zod/mini';
import { buildPanelKey } from '#core/accounts/panel-key';
import { SessionService } from '#core/accounts/session.service';
import { carryOutOnce } from '#core/changing/carry-out-once';
import { InvitationService } from '#core/homes/invitation.service';
import { load } from '#core/reading/load';
import { anyText, flag, listOf, number, text } from '#core/records/list-of';
import { LoggerService } from '#core/screen/logger.service';
import { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import { SdkService } from '#sdk/sdk.service';
import { WayComponent } from '#ui/frames/way.component';
import { LoadedDirective } from '#ui/states/loaded.directive';
import { linesOf, type StatusLine } from '#ui/states/status-row';
import { StatusRowsComponent } from '#ui/states/status-rows.component';
import { CurrentPanel, type PanelOf } from '#panel/current-panel';
import { Leaving } from './leaving.ts';
import { PanelName } from './panel-name.ts';
import { PanelPlace } from './panel-place.ts';
import { PreferencesCardComponent } from './preferences-card.component.ts';
import { SERVER_STATUS, type ServerStatus } from './tyco-status.ts';

/** Milliseconds in which people read that the name has changed. */
const READ = 1500;

const Info = z.object({
  manufacturer: text,
  model: text,
  serial: text,
  enabled_partition_mode: flag,
  alarm_amount: number,
  alert_amount: number,
  camera_amount: number,
  trouble_amount: number,
  features: z.nullish(z.record(z.string(), z.unknown())),
});
const FeatureSet = z.object({
  events: z.nullish(z.object({ is_enabled: flag })),
  partitions: z.nullish(z.object({ is_enabled: flag, max_partitions: number })),
});
type FeatureSet = z.infer<typeof FeatureSet>;

const Panels = listOf(z.object({ panel_serial: anyText, alias: text }));

/** In the order of the page. A text is a field of the panel's `features`; the functions read the separate feature set. */
const FEATURES: readonly (readonly [label: TextKey, field: string | ((set: FeatureSet) => unknown)])[] = [
  ['ALERTS', 'alerts'],
  ['EVENTS', ({ events }) => events?.is_enabled],
  ['DISABLING_SIREN', 'disabling_siren'],
  ['ENABLING_SIREN', 'enabling_siren'],
  ['OUTPUTS_SETUP', 'outputs_setup'],
  ['SET_DATE_TIME', 'set_date_time'],
  ['VIDEO_ON_DEMAND', 'video_on_demand'],
  ['WIFI_CONNECTION', 'wi_fi_connection'],
  ['PARTITIONS', ({ partitions }) => partitions?.is_enabled],
];

/** What a PowerManage server and the back office know of a panel. */
@Component({
  selector: 'app-tyco-settings',
  templateUrl: './tyco-settings.component.html',
  imports: [
    IonAccordion,
    IonAccordionGroup,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    LoadedDirective,
    PreferencesCardComponent,
    StatusRowsComponent,
    TranslatePipe,
    WayComponent,
  ],
})
export class TycoSettingsComponent implements OnInit {
  private readonly current = inject(CurrentPanel);
  private readonly leaving = inject(Leaving);
  private readonly logger = inject(LoggerService);
  private readonly name = inject(PanelName);
  private readonly office = inject(InvitationService);
  private readonly place = inject(PanelPlace);
  private readonly sdk = inject(SdkService);
  private readonly session = inject(SessionService);
  private readonly tp = inject(TranslatePipe);

  protected readonly info = load(() => this.current.askOf('tyco', panel => this.read(panel)));
  /** Old servers have no feature set. */
  protected readonly features = load<FeatureSet>(() =>
    this.current.askOf('tyco', async ({ tyco }) => (tyco.apiVersion > 4 ? FeatureSet.parse(await this.sdk.getFeatureSet(tyco)) : {})),
  );

  ngOnInit(): void {
    void this.reload();
  }

  async reload(): Promise<void> {
    await Promise.all([this.info.run(), this.features.run()]);
  }

  private async read({ name, id, tyco }: PanelOf<'tyco'>) {
    if (!(tyco.apiVersion > 0)) throw new Error('The version of the server is unknown');
    const [info, system] = await Promise.all([this.sdk.getPanelInfoTyco(tyco), this.office.findSystem(id)]);
    const { features, ...panel } = Info.parse(info);
    const isNew = tyco.apiVersion > 4;
    return { ...panel, name, isNew, features: features ?? {}, server: system?.serverUrl ?? '', versions: system?.serverVersions?.join(', ') ?? '-' };
  }

  protected linesOf(info: Omit<ServerStatus, 'max_partitions'>): StatusLine[] {
    const set = this.features.state();
    const partitions = set.status === 'ready' && set.value.partitions?.is_enabled ? set.value.partitions.max_partitions : undefined;
    return linesOf(SERVER_STATUS, { ...info, max_partitions: partitions }, this.tp);
  }

  protected featuresOf(features: Record<string, unknown>, set: FeatureSet): { label: TextKey; isOn: boolean }[] {
    return FEATURES.map(([label, field]) => ({ label, isOn: (typeof field === 'string' ? features[field] : field(set)) === true }));
  }

  /** The key of an open panel holds its name: so people have to open it anew from the list. */
  protected async rename(): Promise<void> {
    const { id, name } = await this.current.read();
    const changed = await this.name.change({ name, rename: to => this.renameAtServer(to) });
    if (!changed) return;
    await this.session.renamePanel(buildPanelKey(changed, 'tyco', id));
    this.leaving.later(READ, async () => {
      this.logger.say('PANEL_RELOADED', 1000);
      await this.leaving.leave();
    });
  }

  /** Only the back office knows where the panel stands. */
  protected async move(): Promise<void> {
    const find = async () => {
      const system = await this.office.findSystem((await this.current.read()).id);
      if (!system) throw new Error('The system is not in the back office');
      return system;
    };
    await this.place.change(
      async () => (await find()).location,
      async ({ lat, lng }) => this.office.changeSystem((await find()).id, () => ({ location: { latitude: lat, longitude: lng } })),
    );
  }

  /** Old servers keep no names. */
  private async renameAtServer(alias: string): Promise<void> {
    await carryOutOnce()(
      () =>
        this.current.askOf('tyco', async ({ id, tyco }) => {
          if (tyco.apiVersion > 4) await this.sdk.updateTycoPanelName({ ...tyco, body: { panel_serial: id, alias } });
        }),
      () =>
        this.current.askOf('tyco', async ({ id, tyco }) =>
          Panels.parse(await this.sdk.getPanelsTyco(tyco)).found.some(panel => panel.panel_serial === id && panel.alias === alias),
        ),
    );
  }
}
