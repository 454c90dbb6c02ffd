const source = { label: 'Exchange', reference: 'https://example.com/prices', sample: false };

const lineChart = {
  type: 'Chart',
  props: {
    table: 'prices',
    title: 'Closing price',
    kind: 'line',
    category: 'date',
    axes: { left: 'Price (USD)' },
    series: [{ value: 'close', label: 'Close', kind: 'line' }],
  },
};

const linkedChart = {
  schemaVersion: 1,
  title: 'Prices',
  source,
  spec: {
    root: 'root',
    elements: {
      root: { type: 'Stack', children: ['prices', 'trend'] },
      prices: {
        type: 'DataTable',
        props: {
          id: 'prices',
          label: 'Prices',
          columns: [
            { key: 'date', label: 'Date' },
            { key: 'close', label: 'Close (USD)' },
          ],
          rows: [
            { id: 'd1', values: { date: '2030-01-02', close: 101.5 } },
            { id: 'd2', values: { date: '2030-01-03', close: 103 } },
          ],
        },
      },
      trend: {
        type: 'Chart',
        props: {
          table: 'prices',
          title: 'Close by day',
          kind: 'bar',
          category: 'date',
          aggregate: 'sum',
          value: 'close',
        },
      },
    },
  },
};

/** What the model knows of reports. The schema of the parameters says the rest. */
export const description = [
  'Present results: generate a Word or PowerPoint file, save a text file or an interactive report, or show an unsaved preview in the conversation.',

  `ANALYTICAL CHARTS use real numeric observations, never a row count in place of prices, volumes, percentages or other measured values. Prefer series mode. A line chart over a table "prices": ${JSON.stringify(lineChart)}. The DataTable stands at elements.prices with props.id "prices" and verified rows; table and chart are both children of the root. For mixed units use kind composed with a separately labelled axis for each unit. Dates written YYYY-MM-DD are shown in chronological order.`,
  'On a retry keep the requested chart categories, and say for each chart which evidence is missing. Compare every plotted row with its source: period, units, complete coverage, OHLC invariants. Do not claim 20 daily observations with 10 sparse rows. Put Evidence elements with exact web addresses next to the charts.',

  "SAVING: paths are relative to the Agent's output folder by default, so use a file name such as dashboard.ui.json, not agents/<id>/dashboard.ui.json.",
  'POWERPOINT STYLE: titles state the conclusion. A metrics slide has 2 to 4 items {label up to 20 characters, value up to 16, optional detail up to 40} and an optional summary up to 80. A columns slide has 2 or 3 columns {heading up to 24, 1 to 4 items up to 40}. These texts are single lines: split what is too long into more items or slides, never truncate it.',
  'DELIVERABLES are documents, requested data files and interactive UI.',
  'WORD: artifact {format "docx", title, blocks}. Blocks: paragraph {text}, heading {level 1 to 3, text}, table {headers, rows}, image {format png or jpg, base64, width, height, alt, optional caption}. Images are the real bytes of a file in base64. Requests stay below 32 KiB. Generated files need save true, a path ending in .docx or .pptx to match, and no mode or edit fields. A replacement archives the earlier file. The receipt confirms that the file was generated and published, not how it looks or that Word accepts it.',
  'POWERPOINT: artifact {format "pptx", title, slides}, up to 30 slides in 16:9 with native editable text and tables. Each slide has a layout, a title of at most 40 characters without line breaks and optional notes. Layouts: title (optional subtitle), text (1 to 4 paragraphs up to 80 characters), table (1 to 4 headers, 1 to 5 rows, cells up to 20 characters), image (image {format, base64, width, height, alt}, optional caption), metrics and columns. Excel is not supported yet.',
  'Working data, scratch files and intermediate evidence belong in work/ through the file tools, not in this tool.',

  'CONTENT is saved as UTF-8 text directly: Markdown, CSV, JSON and the like. REPORT is for interactive .ui.json files. Saved files show an Output card. Paths default to the Agent folder; use pathBase shared only for a shared destination that the user asked for, or for an exact path returned earlier, and keep the same destination when you revise.',
  'MODES: override creates or replaces a file; append, prepend and edit need an existing one. For .ui.json, append and prepend add sections, or rows to a DataTable or EventTable of the same key, within the same task: source label and reference must be identical to the saved report; cite further sources with Evidence components. edit replaces literal text: find, expectedMatches, and the new text in content. Each request stays below 32 KiB, and content or report at most 32000 characters per write; build larger outputs with append calls.',
  'save false, without path and edit fields, shows an unsaved conversation preview. Prefer this tool over write_output.',

  'IMAGES: the Image element has a source, either {kind "remote", url} with an absolute HTTPS address or {kind "output", path, sha256} with an exact shared-output-relative path and its real 64-character SHA-256; alt is required; caption and attribution {label, url} are optional. size is thumbnail, compact, standard (default) or wide; fit is contain (default) or cover; aspectRatio is auto (default), 1:1, 4:3, 16:9 or 3:4; cover requires an explicit ratio. Use thumbnail or compact for logos and portraits, standard for photographs, wide for screenshots and panoramas; contain where every detail counts, cover for pictures of even size side by side. At most 12 images. No embedded base64, no invented sources or hashes. Captions and alt text describe what you have seen in the image. Use only addresses that the user or a tool gave you; fetch and verify each newly found image before you publish it, or else use another source or explain what is missing. Saved reports keep references to external images, not copies. Whether to save or preview follows from what the user wants.',

  'COMPONENTS: Stack {direction vertical, horizontal or grid; columns 1 to 4} and ReportCard {title, description} hold children, listed by key. Text {text}. Metric {label, value, unit, change, status}. Callout {title, text, tone info, success, warning, critical or neutral}. KeyValueList {title, columns 1 to 3, items {label, value, status, note}}. Timeline {title, items {time, title, description, status, badge}}. Checklist {title, items {label, checked, status, detail}}. Accordion {title, items {title, content, subtitle, badge, defaultOpen}}. BadgeList {title, items {label, tone, detail}}. DataTable {id, label, columns {key, label}, rows {id, values}, pageSize}. Filter {table, fields, search}. Chart (bar, line, donut, area, composed, candlestick). Evidence {label, reference, observedAt, note}. ActionBar {table}.',
  'When validation fails, repair the named fields and keep the requested charts. Do not remove a requested chart merely to make validation pass. Gather missing observations, or name the missing chart and the reason. Judge completion by the task and the output rules, not by the receipt.',
  `A minimal linked chart: ${JSON.stringify(linkedChart)}. Referenced tables must exist in the same report. A DataTable's props.id equals its element key. Every row has an id and a value for every column key, null when missing. Filter, Chart and ActionBar name that table key and share its filters and selection.`,

  'CHART MODES. Legacy: bar, line or donut with category and aggregate count or sum; sum needs a value column. Multi-series: bar, line, area or composed with up to 6 series {value, label, kind bar, line or area, optional axis left or right} and axes {left, optional right}, without aggregate or value. Use composed for mixed bars and lines. A right-axis series needs a right axis label. stacked is for bars or areas of one kind on one axis; signed values are allowed. Candlestick: category, axes.left and ohlc {open, high, low, close, optional volume and volumeLabel}; volume has a panel of its own and needs volumeLabel; optional overlay series are lines on the left axis; no right axis, no stacking.',
  'Series and candlestick charts take one row for each unique, non-empty category, in source order and sorted by time; never sum prices or percentages across periods. Mapped values are finite numbers. In series null marks a gap, never write zero for it; OHLC and volume are never missing; low is not above open or close, and neither is above high; volume is 0 or more. Add charts where verified data supports them, otherwise explain. Always state period, units and sources. The tool does not calculate indicators. All charts of a table share its filters.',
  'ActionBar copies the filtered rows, or prepares a follow-up on the visible selected ids that the user reviews.',

  'NetworkTopology and FlowDiagram take {title, direction LR or TB, nodes {id, label, kind, optional description and status}, edges {id, from, to, optional label, status, dashed}}. Device kinds: router, switch, server, endpoint, cloud, firewall, access-point, modem, load-balancer, nas, database, printer, camera, phone, laptop, iot, ups and rack; flow steps: process, decision, start and end. Ids are unique and edges join existing nodes; cycles are allowed; leave out health that you do not know. Selecting a node prepares a follow-up and runs no device action.',
  'LocationMap takes {title, locations {unique id, label, latitude -85 to 85, longitude -180 to 180, optional description and status}}. Coordinates come from sources and are never invented. It shows OpenStreetMap street tiles with address search. Look up public addresses without coordinates with maps.search first, and let the user choose between ambiguous candidates.',
  'The legacy EventTable remains available. Leave out optional titles and labels that say nothing instead of sending them empty. Use schemaVersion 1 and truthful source metadata, with sample true for synthetic data. Saving goes through the output owner; a report holds no executable content and triggers no external actions.',
].join('\n');
