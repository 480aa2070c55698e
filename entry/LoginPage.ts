import "../src/everything";
