export const FOUR_SECONDS = 6000; // as the panel counts them

/** A Crow panel with two areas. */
export class CrowPanel {
  readonly areas = ['House', 'Garage'].map((name, id) => ({
    ...{ id, name, state: 'disarmed', panic_alarm: false, stay_exit_delay: 0 },
    exit_delay: 4 as number | null,
  }));
  readonly orders: string[] = [];
  /** Holds back the answers, or lets them fail. */
  reply: Promise<unknown> = Promise.resolve();
  /** Milliseconds after its cloud has answered. */
  followsAfter = 0;
  /** Milliseconds that it gives people to leave. */
  waits = FOUR_SECONDS;

  getPanelById = async () => ({ name: 'Home', state: 'ONLINE' });
  getEvents = async () => ({ results: [] });
  getAreas = async () => structuredClone(this.areas);
  arm = this.follows('arm', 'arm in progress');
  stay = this.follows('stay', 'stay_armed'); // at once
  disarm = this.follows('disarm', 'disarmed');

  private follows(order: string, state: string) {
    return async ({ output_id: id, control_panel_mac = '1' }: { output_id: number; control_panel_mac?: string }) => {
      if (control_panel_mac !== '1') throw new Error('Another home');
      this.orders.push(`${order} ${this.areas[id]!.name}`);
      await this.reply;
      const arm = () => this.areas[id]!.state === 'arm in progress' && (this.areas[id]!.state = 'armed');
      const follow = () => {
        this.areas[id]!.state = state;
        if (order === 'arm') setTimeout(arm, this.waits);
      };
      if (this.followsAfter) setTimeout(follow, this.followsAfter);
      else follow();
    };
  }
}
