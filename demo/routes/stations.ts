/*
 * Keeps what the stations of a shop report: member faces, loss alerts and summaries, and the
 * scales themselves. Faces, alerts and scales are looked up by their own number first, so sending
 * them again makes no second record; summaries are simply added each time.
 */
import type { Routes } from '../call';
import { present, rowsOf, save } from './resource';

const faces = '/backend/merchant-backend/api/member_faces.php';
const losses = '/backend/merchant-backend/api/loss_prevention.php';

/** What tills of one shop share beside the catalogue: members' faces, and the labels that scales printed. */
export const stationRoutes: Routes = {
  [`GET ${faces} list`]: { answer: ({ shop }) => ({ success: true, data: shop.records('member_faces').all() }) },
  [`POST ${faces} save`]: save({ records: 'member_faces', what: '会员人脸', numbers: [['member_id']] }),

  [`POST ${losses} report_alerts`]: {
    answer({ shop, body: { alerts } }) {
      const records = shop.records('loss_alerts');
      for (const alert of rowsOf(alerts)) {
        // An alert that comes again with the same `trace_no` updates the stored one, so a later
        // report can fill in more.
        const known = records.find({ trace_no: alert.trace_no });
        if (known) records.change(known, alert);
        else records.add(alert);
      }
      return { success: true, data: { failed: [] } };
    },
  },
  [`POST ${losses} report_summary`]: {
    answer({ shop, body: { summaries } }) {
      for (const summary of rowsOf(summaries)) shop.records('loss_summaries').add(summary);
      return { success: true };
    },
  },
  [`POST ${losses} register_device`]: {
    open: true,
    answer({ backend, headers, body: { device_code } }) {
      // The shop comes from the header here, not from a session.
      const shop = backend.shop(headers['x-merchant-id']);
      if (!shop || !present(device_code)) return { success: false, message: '商户或设备码无效' };
      const stations = shop.records('scale_stations');
      // A scale that registers again gets its former number back: the station with id 3 stays 3号秤.
      const { id } = stations.find({ device_code }) ?? stations.add({ device_code });
      return { success: true, data: { device_seq: id, device_alias: `${id}号秤` } };
    },
  },
};
