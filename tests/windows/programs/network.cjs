// Wine refuses to keep a connection alive that is not open yet; Windows notes it down.
require("node:net").Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};
