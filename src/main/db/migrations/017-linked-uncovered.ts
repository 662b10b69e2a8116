import type { Migration } from './migration';

/** Linked steps are to hide again what their set hides again, unless it was uncovered in them alone. */
export const linkedUncovered: Migration = {
  version: 17,
  name: 'what was uncovered in linked steps by their set',
  up: `
    UPDATE hidden SET uncovered = (
      SELECT json_group_array(json(mark.value))
      FROM json_each(iif(json_valid(hidden.uncovered), hidden.uncovered, '[]')) AS mark
      WHERE iif(mark.type = 'object', mark.value ->> '$.id', NULL) IN (
        SELECT iif(blur.type = 'object', blur.value ->> '$.id', NULL)
        FROM json_each(iif(json_valid(in_set.blurs), in_set.blurs, '[]')) AS blur
      )
    )
    FROM steps, hidden AS in_set
    WHERE hidden.uncovered <> '[]' AND steps.id = hidden.step_id AND in_set.picture = hidden.picture
      AND in_set.step_id = iif(json_valid(settings), settings ->> '$.sharedFrom.original.id', NULL)
      AND in_set.guide_id = iif(json_valid(settings), settings ->> '$.sharedFrom.guideId', NULL);
  `,
};
