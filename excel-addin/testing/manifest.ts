export const ADDIN = { id: "0F8FAD5B-D9CB-469F-a165-70867728950e", version: "1.20.0.3" };

export const MANIFEST = `<?xml version="1.0" encoding="UTF-8"?>
<OfficeApp xmlns="http://schemas.microsoft.com/office/appforoffice/1.1">
  <id locale="en"> ${ADDIN.id}
  </id>
  <Version>${ADDIN.version}</Version>
  <Requirements><Version>9</Version></Requirements>
</OfficeApp>`;
